import { expect, test } from 'vitest';
import { defaultMainDisplay, displayIdFor, idsOf } from './displays.ts';
import type { DetectedDisplay } from './output-channel.ts';
import { homeOf, type OutputPlace } from './output-place.ts';

const desk = defaultMainDisplay;
const at = (left: number, width = 1920): DetectedDisplay => ({ ...desk, left, width, isPrimary: false });
const [stage, projector, larger] = [at(1920), at(3840), at(3840, 3840)];
const all = [desk, stage, projector];
const chosen = displayIdFor(projector, 2);
const onProjector: OutputPlace = { displayId: chosen, fullscreen: true };
const onStage: OutputPlace = { displayId: displayIdFor(stage, 1), fullscreen: true };
const waiting: OutputPlace = { ...onProjector, without: idsOf([desk, stage]) };

test.each<[string, OutputPlace, readonly DetectedDisplay[], string | undefined, DetectedDisplay | undefined]>([
  ['stays while its display does, whatever else goes', onProjector, [desk, projector], undefined, projector],
  ['waits without it, and covers no other display', onProjector, [desk, stage], chosen, undefined],
  ['goes back when it returns', waiting, all, undefined, projector],
  ['goes back when it returns with another size', waiting, [desk, stage, larger], chosen, larger],
  ['goes on waiting while nothing came', waiting, [desk, stage], chosen, undefined],
  ['goes to the chosen display as soon as that is there', onStage, all, chosen, projector],
  [
    'takes the first display that comes when there was none',
    { ...waiting, without: idsOf([desk]) },
    [desk, stage],
    'display-2',
    stage,
  ],
])('an open output %s', (_, place, displays, choice, home) => {
  expect(homeOf(place, displays, choice)?.area.x).toBe(home?.left);
});
