// Metres and degrees. x runs across the room from its centre, y up from the floor, z from the back wall to the audience.
import { isOneOf } from '../check.ts';
import { asRecord } from '../record.ts';
import { isHexColor, isLabel, isList, isNumberInRange, isSafeId, pick, seenBefore } from './values.ts';

export const roomObjectKinds = [
  'platform',
  'wall',
  'screen',
  'seating',
  'box',
  'column',
  'speaker',
  'light-stand',
  'truss',
] as const;

export type RoomObject = {
  readonly id: string;
  readonly name: string;
  readonly kind: (typeof roomObjectKinds)[number];
  readonly x: number;
  /** Its foot. */
  readonly y: number;
  readonly z: number;
  readonly width: number;
  readonly height: number;
  readonly depth: number;
  readonly yaw: number;
  readonly color: string;
};

export type StageRoom = {
  readonly width: number;
  readonly depth: number;
  readonly height: number;
  readonly stageDepth: number;
  readonly stageHeight: number;
  /** How lengths are shown and typed. They are stored in metres all the same. */
  readonly units?: 'm' | 'ft';
  readonly stageWidth?: number;
  /** The stage's centre. */
  readonly stageX?: number;
  readonly stageZ?: number;
  readonly objects?: readonly RoomObject[];
};

export const defaultStageRoom: StageRoom = { width: 14, depth: 22, height: 7, stageDepth: 6, stageHeight: 0.6 };

export function isValidRoomObjects(objects: unknown): objects is readonly RoomObject[] {
  const ids = new Set<string>();
  return (
    isList(objects, 128) &&
    objects
      .map(asRecord)
      .every(
        ({ id, name, kind, color, x, y, z, yaw, width, height, depth }) =>
          isSafeId(id) &&
          !seenBefore(ids, id) &&
          isLabel(name, 160) &&
          isOneOf(roomObjectKinds)(kind) &&
          isHexColor(color) &&
          [x, y, z, yaw].every((value) => isNumberInRange(value, -720, 720)) &&
          [width, height, depth].every((size) => isNumberInRange(size, Number.MIN_VALUE, 720)),
      )
  );
}

export function isValidStageRoom(room: unknown): room is StageRoom {
  const { width, depth, height, stageDepth, stageHeight, units = 'm', objects = [] } = asRecord(room);
  const sized =
    isNumberInRange(width, 2, 200) &&
    isNumberInRange(depth, 2, 400) &&
    isNumberInRange(height, 2, 100) &&
    isNumberInRange(stageDepth, 1, Math.min(200, depth)) &&
    isNumberInRange(stageHeight, 0, 5) &&
    stageHeight < height;
  if (!sized) return false;
  const { stageWidth = 0.85 * width, stageX = 0, stageZ = stageDepth / 2 } = asRecord(room);
  return (
    isNumberInRange(stageWidth, Number.MIN_VALUE, width) &&
    typeof stageX === 'number' &&
    Math.abs(stageX) + stageWidth / 2 <= width / 2 &&
    isNumberInRange(stageZ, stageDepth / 2, depth) &&
    stageZ + stageDepth / 2 <= depth &&
    (units === 'm' || units === 'ft') &&
    isValidRoomObjects(objects)
  );
}

export function normalizeStageRoom(room: StageRoom): StageRoom {
  const objects = room.objects?.map((object) =>
    pick(object, 'id', 'name', 'kind', 'x', 'y', 'z', 'width', 'height', 'depth', 'yaw', 'color'),
  );
  return {
    ...pick(room, 'width', 'depth', 'height', 'stageDepth', 'stageHeight', 'units', 'stageWidth', 'stageX', 'stageZ'),
    ...(objects && { objects }),
  };
}
