import { expect, test } from 'vitest';
import type { Cue } from '../../queue/model/cue.ts';
import { starterPsalm } from '../../queue/model/starter.ts';
import {
  clampFrameTime,
  cueInspectionMedia,
  isSafeMediaUrl,
  staticCompositionLayers,
  stillOutput,
} from './feed-preview.ts';
import type { CompositeLayer } from './layer.ts';
import { defaultProgramState } from './program-state.ts';
import { starterCompositeLayers } from './starter.ts';

const still: CompositeLayer = { ...starterCompositeLayers[2], motion: 'none', effect: 'none' };
const photo: CompositeLayer = { ...still, kind: 'image', importedSource: '/media/a.png', importedMediaType: 'image' };
const cue = (...layers: CompositeLayer[]): Cue => ({
  ...starterPsalm,
  composition: { name: '', layers, duration: 30, loop: true },
});

test.each([
  ['/media/a.mp4', true],
  ['data:image/png;base64,AA', true],
  ['//evil.example/a.png', false],
  ['http://example.org/a.png', false],
  ['data:image/svg+xml;base64,AA', false],
  ['javascript:alert(1)', false],
])('%s may be loaded: %s', (url, safe) => expect(isSafeMediaUrl(url)).toBe(safe));

test.each([
  [5000, 4000, 3600],
  [5, Number.NaN, 0],
  [7200, 7200, 3600],
  [4, -1, 0],
])('frame %i of %i seconds is %i', (time, duration, at) => expect(clampFrameTime(time, duration)).toBe(at));

test.each<[string, readonly CompositeLayer[], boolean]>([
  ['a title and a photo', [still, photo], true],
  ['a hidden film beneath', [still, { ...still, kind: 'video', enabled: false }], true],
  ['a photo from an unsafe place', [{ ...photo, importedSource: 'http://example.org/a' }], false],
  ['a photo that is missing', [{ ...photo, importedSource: undefined }], false],
  ['a keyframe', [{ ...still, keyframes: [{ id: 'k', parameter: 'x', time: 0, value: 0 }] }], false],
  ['129 layers', Array.from({ length: 129 }, () => still), false],
  ['nothing', [], false],
])('%s can be shown still: %s', (_, layers, can) => expect(staticCompositionLayers(layers) !== undefined).toBe(can));

test('an output that is dark or plays something has no still picture', () => {
  const state = { ...defaultProgramState, cue: cue(still) };
  expect(stillOutput(state, 7)?.cue.composition?.transport).toMatchObject({ playing: false, position: 7 });
  expect(stillOutput({ ...state, blackout: true })).toBeUndefined();
  expect(stillOutput({ ...state, graphicsCleared: true })).toBeUndefined();
  const camera = { ...still, kind: 'background', deviceId: 'a' } as const;
  expect(stillOutput({ ...defaultProgramState, programBackground: camera })).toBeUndefined();
});

test('a look at the media of a cue finds the first that is shown', () => {
  const film: CompositeLayer = { ...photo, kind: 'video', importedMediaType: 'video', name: 'Film' };
  expect(cueInspectionMedia(cue(still, { ...photo, enabled: false }, film))).toMatchObject({
    name: 'Film',
    type: 'video',
  });
  expect(cueInspectionMedia(cue(photo), { ...film, kind: 'background' }, true)).toMatchObject({ name: 'Film' });
  expect(cueInspectionMedia(cue(still))).toBeUndefined();
});
