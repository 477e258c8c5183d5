import { growingAs, isNumber, isOptional, isRecordOf, isTextLike, isWithin } from '../check.ts';
import type { PatchedFixture } from './show.ts';
import type { RoomObject, StageRoom } from './stage-room.ts';
import { isNumberInRange, pick } from './values.ts';

/** Where a fixture hangs in the room, and where it points in the middle of its pan and tilt. */
export type StagePlacement = {
  readonly x: number;
  readonly y: number;
  readonly z: number;
  /** 0 faces the audience; positive turns towards +x. */
  readonly yaw: number;
  /** Positive is up. */
  readonly pitch: number;
  readonly beamAngle: number;
  readonly panRange: number;
  readonly tiltRange: number;
  /** The room object that carries it. */
  readonly standId?: string;
  readonly intensityCd?: number;
};

export type Vector = readonly [x: number, y: number, z: number];

export const stagePlacementKeys = ['x', 'y', 'z', 'yaw', 'pitch', 'beamAngle', 'panRange', 'tiltRange'] as const;

/** In the order of the keys. */
export const stagePlacementRanges: readonly (readonly [least: number, most: number])[] = [
  [-200, 200],
  [0, 100],
  [-200, 400],
  [-360, 360],
  [-180, 180],
  [1, 120],
  [0, 720],
  [0, 360],
];

const DEGREE = Math.PI / 180;

const isPlacementFrame = isRecordOf<StagePlacement>({
  x: isNumber,
  y: isNumber,
  z: isNumber,
  yaw: isNumber,
  pitch: isNumber,
  beamAngle: isNumber,
  panRange: isNumber,
  tiltRange: isNumber,
  standId: isOptional(isTextLike(/^[\w-]{1,80}$/)),
  intensityCd: isOptional(isWithin(0, 1_000_000)),
});

export const isValidStagePlacement = growingAs((placement): placement is StagePlacement => {
  if (!isPlacementFrame(placement)) return false;
  const numbers = stagePlacementKeys.map((key) => placement[key]);
  return stagePlacementRanges.every(([least, most], index) => isNumberInRange(numbers[index], least, most));
}, isPlacementFrame);

export function normalizeStagePlacement(placement: StagePlacement): StagePlacement {
  const { standId } = placement;
  return { ...pick(placement, ...stagePlacementKeys), ...(standId && { standId }), ...pick(placement, 'intensityCd') };
}

/** A fixture that nobody has placed hangs above its spot of the rig plot. */
export function effectiveStagePlacement(fixture: PatchedFixture, room: StageRoom): StagePlacement {
  return (
    fixture.stagePlacement ?? {
      x: (fixture.x - 0.5) * room.width * 0.85,
      y: room.height * 0.8,
      z: room.stageDepth * (0.1 + 0.8 * fixture.y),
      yaw: 0,
      pitch: -75,
      beamAngle: 25,
      panRange: 540,
      tiltRange: 270,
    }
  );
}

export function beamDirection(
  placement: StagePlacement,
  pan = 0.5,
  tilt = 0.5,
  invertPan = false,
  invertTilt = false,
): Vector {
  const yaw = (placement.yaw + ((invertPan ? 1 - pan : pan) - 0.5) * placement.panRange) * DEGREE;
  const pitch = (placement.pitch + ((invertTilt ? 1 - tilt : tilt) - 0.5) * placement.tiltRange) * DEGREE;
  return [Math.sin(yaw) * Math.cos(pitch), Math.sin(pitch), Math.cos(yaw) * Math.cos(pitch)];
}

/** How far a beam travels before it meets a wall, the floor or the ceiling. */
export function distanceToRoomBounds(origin: Vector, direction: Vector, { width, height, depth }: StageRoom): number {
  const along = (axis: 0 | 1 | 2, lower: number, upper: number): number =>
    Math.abs(direction[axis]) < 1e-8 ? 0 : ((direction[axis] > 0 ? upper : lower) - origin[axis]) / direction[axis];
  const ahead = [along(0, -width / 2, width / 2), along(1, 0, height), along(2, 0, depth)].filter((way) => way > 0);
  return Math.max(0.1, Math.min(Math.hypot(width, depth, height), ...ahead));
}

/** The placement after an edit of the room: a fixture goes where its stand goes. */
export function moveWithStand(
  placement: StagePlacement,
  objectsBefore: readonly RoomObject[],
  objectsAfter: readonly RoomObject[],
): StagePlacement {
  const { standId, ...free } = placement;
  if (!standId) return placement;
  const [before, after] = [objectsBefore, objectsAfter].map((objects) => objects.find(({ id }) => id === standId));
  if (!after) return free;
  if (!before) return placement;
  return {
    ...placement,
    x: placement.x + (after.x - before.x),
    y: placement.y + (after.y + after.height - (before.y + before.height)),
    z: placement.z + (after.z - before.z),
  };
}

/** Moves the fixture to a usual spot and aims it. Any other preset only aims it at the stage. */
export function stageViewpoint(preset: string, room: StageRoom, placement: StagePlacement): StagePlacement {
  const { width, depth, height, stageDepth, stageHeight, stageX = 0, stageZ = stageDepth / 2 } = room;
  if (preset === 'audience') return { ...placement, y: 0.7 * height, z: stageDepth / 2, yaw: 0, pitch: -20 };
  const spots = new Map<string, Vector>([
    ['back', [0, 0.8 * height, 0.5]],
    ['front', [0, 0.8 * height, Math.min(depth - 0.5, stageDepth + 2)]],
    ['left', [-width / 2 + 0.5, 0.6 * height, stageDepth / 2]],
    ['right', [width / 2 - 0.5, 0.6 * height, stageDepth / 2]],
  ]);
  const [x, y, z] = spots.get(preset) ?? [placement.x, placement.y, placement.z];
  const [dx, dy, dz] = [stageX - x, stageHeight - y, stageZ - z];
  const [yaw, pitch] = [Math.atan2(dx, dz) / DEGREE, Math.atan2(dy, Math.hypot(dx, dz)) / DEGREE];
  return { ...placement, x, y, z, yaw, pitch };
}
