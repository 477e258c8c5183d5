/*
 * Treats one video frame for each message: scales it onto a shared canvas, renders it with its
 * table, grade and key, and posts the picture back. Tables stay between messages under their
 * numbers, so the order that brings a table must come before those that merely name it.
 */
import type { Size } from '../../program/model/layer-media.ts';
import type { Cube } from '../model/lut.ts';
import type { PersonMask } from '../model/person-mask.ts';
import type { Treatment } from '../model/treatment.ts';
import { captureRenderer } from './capture-renderer.ts';
import { troubleOf } from './color-trouble.ts';

/** A table comes once, and is then named by a number until it is recalled. */
export type TreatmentOrder = Omit<Treatment, 'cube'> & {
  readonly frame: VideoFrame;
  readonly size: Size;
  readonly mask?: PersonMask;
  readonly cube?: Omit<Cube, 'table'> & { readonly name: number; readonly table?: Float32Array };
  readonly recalled: readonly number[];
};

/** One for each order, in their order. */
export type TreatmentReply = { readonly picture: ImageBitmap } | { readonly error: string };

const tables = new Map<number, Float32Array>();
const sheet = new OffscreenCanvas(1, 1);

function treat({ frame, size, mask, cube, recalled, grade, removal }: TreatmentOrder): ImageBitmap {
  // Kept before anything can fail: later orders give only the name.
  if (cube?.table) tables.set(cube.name, cube.table);
  const renderer = captureRenderer();
  for (const name of recalled) {
    const table = tables.get(name);
    // The renderer is told by the array itself, so this comes before the name is deleted.
    if (table) renderer.forget(table);
    tables.delete(name);
  }
  // Setting a canvas size reallocates it, even to the same value.
  if (sheet.width !== size.width || sheet.height !== size.height) Object.assign(sheet, size);
  const brush = sheet.getContext('2d');
  // Transparent parts of a frame would otherwise show the one before.
  brush?.clearRect(0, 0, size.width, size.height);
  brush?.drawImage(frame, 0, 0, size.width, size.height);
  const table = cube && tables.get(cube.name);
  return renderer.render(sheet, { cube: table && { ...cube, table }, grade, removal }, mask);
}

self.onmessage = ({ data }: MessageEvent<TreatmentOrder>) => {
  try {
    const picture = treat(data);
    self.postMessage({ picture } satisfies TreatmentReply, { transfer: [picture] });
  } catch (problem) {
    // A failure is answered too, or the sender would wait and later replies would reach the wrong
    // order.
    self.postMessage({ error: troubleOf(problem) } satisfies TreatmentReply);
  } finally {
    // A camera has only a few frames to give.
    data.frame.close();
  }
};
