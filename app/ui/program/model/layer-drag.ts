import { arrowKeys } from '../../../shared/arrow-keys.ts';
import { clamp } from '../../../shared/clamp.ts';
import type { CompositeLayer } from './layer.ts';
import type { Size } from './layer-media.ts';
import type { LayerPatch } from './layer-parameters.ts';
import type { TimerState } from './timer.ts';

/** In pixels of the window, like everything here. */
export type Point = { readonly x: number; readonly y: number };
export type Box = Size & { readonly left: number; readonly top: number };

/**
 * Where a dragged layer goes, in percent of the stage. The stage may move or change its size meanwhile: the layer stays
 * under the pointer.
 */
export function dragToPercent(start: Point, now: Point, stageAtStart: Box, stageNow: Box, from: Point): Point {
  const share = (at: number, edge: number, length: number): number => (at - edge) / Math.max(1, length);
  const across = share(now.x, stageNow.left, stageNow.width) - share(start.x, stageAtStart.left, stageAtStart.width);
  const down = share(now.y, stageNow.top, stageNow.height) - share(start.y, stageAtStart.top, stageAtStart.height);
  return { x: from.x + 100 * across, y: from.y + 100 * down };
}

/** The scale of a layer that is pulled by a corner. Only the way along the line from its centre counts. */
export function dragScale(start: Point, now: Point, centre: Point, scale: number): number {
  const [x, y] = [start.x - centre.x, start.y - centre.y];
  const factor = 1 + ((now.x - start.x) * x + (now.y - start.y) * y) / Math.max(1, x * x + y * y);
  return clamp(scale * factor, 1, 1000);
}

const degrees = (from: Point, to: Point): number => (Math.atan2(to.y - from.y, to.x - from.x) * 180) / Math.PI;

/** The direction of a layer that is turned; in steps of 15 degrees when asked for. */
export function dragRotate(start: Point, now: Point, centre: Point, rotate: number, inSteps: boolean): number {
  const turned = rotate + degrees(centre, now) - degrees(centre, start);
  return inSteps ? Math.round(turned / 15) * 15 : turned;
}

/** Which way a corner lies: -1 or 1 across, -1 or 1 down. */
export type Corner = readonly [across: -1 | 1, down: -1 | 1];

/** A clock whose box is pulled by a corner. It grows on both sides of its centre, along its own axes. */
export function dragTimerBox(
  start: Point,
  now: Point,
  stage: Size,
  [across, down]: Corner,
  { rotate, scale }: Pick<CompositeLayer, 'rotate' | 'scale'>,
  timer: TimerState,
): TimerState {
  const [x, y] = [now.x - start.x, now.y - start.y];
  const turn = (rotate * Math.PI) / 180;
  const factor = 200 / Math.max(0.01, scale / 100);
  const along = x * Math.cos(turn) + y * Math.sin(turn);
  const aside = y * Math.cos(turn) - x * Math.sin(turn);
  const { widthPercent = 64, heightPercent = 22 } = timer;
  return {
    ...timer,
    widthPercent: clamp(widthPercent + (along * across * factor) / stage.width, 1, 400),
    heightPercent: clamp(heightPercent + (aside * down * factor) / stage.height, 1, 400),
  };
}

/** An arrow key moves a layer by a pixel of the whole picture, or by ten. */
export function nudged({ x = 0, y = 0 }: CompositeLayer, key: string, far: boolean): LayerPatch | undefined {
  const arrow = arrowKeys[key];
  const step = far ? 1000 : 100;
  return arrow && { x: x + (arrow.x * step) / 1920, y: y + (arrow.y * step) / 1080 };
}
