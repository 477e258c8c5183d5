import { expect, test } from 'vitest';
import {
  beamDirection,
  distanceToRoomBounds,
  effectiveStagePlacement,
  moveWithStand,
  stageViewpoint,
} from './stage-placement.ts';
import { defaultStageRoom, type RoomObject } from './stage-room.ts';
import { light } from './testing/shows.ts';

const hung = effectiveStagePlacement(light('a', 'head', 1), defaultStageRoom);
const near = (...values: number[]) => values.map((value) => expect.closeTo(value));

test('a beam follows pan and tilt, and ends at the room', () => {
  const level = { ...hung, pitch: 0, panRange: 180 };
  expect([hung.x, hung.y, hung.z]).toEqual(near(0, 5.6, 0.6));
  expect(beamDirection(level)).toEqual(near(0, 0, 1));
  expect(beamDirection(level, 1, 0.5, true)).toEqual(near(-1, 0, 0));
  expect([2, 6.95].map((y) => distanceToRoomBounds([0, y, 1], [0, 1, 0], defaultStageRoom))).toEqual([5, 0.1]);
});

test('from the front a light looks back and down at the stage', () => {
  expect(stageViewpoint('front', defaultStageRoom, hung)).toMatchObject({ z: 8, yaw: 180, pitch: expect.closeTo(-45) });
});

test('a light goes with its stand, and stays where it is without it', () => {
  const size = { width: 1, height: 2, depth: 1 };
  const stand: RoomObject = {
    id: 's',
    name: 'S',
    kind: 'light-stand',
    x: 0,
    y: 0,
    z: 0,
    ...size,
    yaw: 0,
    color: '#000000',
  };
  const carried = { ...hung, y: 2, standId: 's' };
  expect(moveWithStand(carried, [stand], [{ ...stand, x: 1, height: 2.5 }])).toMatchObject({ x: 1, y: 2.5 });
  expect(moveWithStand(carried, [stand], [])).toEqual({ ...hung, y: 2 });
});
