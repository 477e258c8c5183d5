import { Refusal } from '../../../shared/refusal.ts';
import { parseCubeLut } from '../model/cube-file.ts';
import type { Lut3D } from '../model/lut.ts';

export type LutParseOrder = { readonly text: string; readonly name: string };
/** The numbers go as one block: as a list, the page would take each of them over by itself. */
export type LutParseMessage =
  { readonly lut: Omit<Lut3D, 'values'>; readonly values: Float64Array } | { readonly error: string };

self.onmessage = ({ data: { text, name } }: MessageEvent<LutParseOrder>) => {
  try {
    const { values, ...lut } = parseCubeLut(text, name);
    const block = new Float64Array(values);
    self.postMessage({ lut, values: block } satisfies LutParseMessage, { transfer: [block.buffer] });
  } catch (problem) {
    self.postMessage({ error: problem instanceof Refusal ? problem.message : 'Invalid LUT' } satisfies LutParseMessage);
  }
};
