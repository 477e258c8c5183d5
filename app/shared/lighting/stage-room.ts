// Metres and degrees. x runs across the room from its centre, y up from the floor, z from the back wall to the audience.
import { growingAs, isListOf, isNumber, isOneOf, isOptional, isRecordOf, isWithin } from '../check.ts';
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

const isPlace = isWithin(-720, 720);
const isSize = isWithin(Number.MIN_VALUE, 720);

const isObjects = isListOf(
  isRecordOf<RoomObject>({
    id: isSafeId,
    name: (name) => isLabel(name, 160),
    kind: isOneOf(roomObjectKinds),
    x: isPlace,
    y: isPlace,
    z: isPlace,
    width: isSize,
    height: isSize,
    depth: isSize,
    yaw: isPlace,
    color: isHexColor,
  }),
);

export const isValidRoomObjects = growingAs((objects): objects is readonly RoomObject[] => {
  const ids = new Set<string>();
  return isList(objects, 128) && isObjects(objects) && !objects.some(({ id }) => seenBefore(ids, id));
}, isObjects);

const isRoomFrame = isRecordOf<StageRoom>({
  width: isWithin(2, 200),
  depth: isWithin(2, 400),
  height: isWithin(2, 100),
  stageDepth: isWithin(1, 200),
  stageHeight: isWithin(0, 5),
  units: isOptional(isOneOf(['m', 'ft'])),
  stageWidth: isOptional(isNumber),
  stageX: isOptional(isNumber),
  stageZ: isOptional(isNumber),
  objects: isOptional(isValidRoomObjects),
});

export const isValidStageRoom = growingAs((room): room is StageRoom => {
  if (!isRoomFrame(room)) return false;
  const { width, depth, height, stageDepth, stageHeight } = room;
  const { stageWidth = 0.85 * width, stageX = 0, stageZ = stageDepth / 2 } = room;
  return (
    stageDepth <= depth &&
    stageHeight < height &&
    isNumberInRange(stageWidth, Number.MIN_VALUE, width) &&
    Math.abs(stageX) + stageWidth / 2 <= width / 2 &&
    isNumberInRange(stageZ, stageDepth / 2, depth) &&
    stageZ + stageDepth / 2 <= depth
  );
}, isRoomFrame);

export function normalizeStageRoom(room: StageRoom): StageRoom {
  const objects = room.objects?.map((object) =>
    pick(object, 'id', 'name', 'kind', 'x', 'y', 'z', 'width', 'height', 'depth', 'yaw', 'color'),
  );
  return {
    ...pick(room, 'width', 'depth', 'height', 'stageDepth', 'stageHeight', 'units', 'stageWidth', 'stageX', 'stageZ'),
    ...(objects && { objects }),
  };
}
