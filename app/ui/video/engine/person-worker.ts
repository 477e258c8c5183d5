// A classic worker, built to /vision/ beside the model and its runner: no other script may compile WebAssembly.
import { type CompiledModel, loadAndCompile, loadLiteRt, supportsFeature, Tensor } from '@litertjs/core';
import { ANALYSIS_SIZE } from '../model/person-mask.ts';

export type PersonWorkerOrder = { readonly type: 'init' } | { readonly type: 'frame'; readonly frame: ImageBitmap };

export type PersonWorkerMessage =
  | { readonly type: 'ready' }
  | { readonly type: 'error'; readonly message: string }
  | { readonly type: 'mask'; readonly mask: Uint8Array; readonly milliseconds: number };

const { width, height } = ANALYSIS_SIZE;
const sheet = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
const colors = new Float32Array(3 * width * height);
let model: CompiledModel | undefined;

const beside = (file: string): string => new URL(file, self.location.href).href;

async function load(): Promise<PersonWorkerMessage> {
  if (!(await supportsFeature('relaxedSimd'))) throw new Error('AI requires SIMD support');
  Object.assign(self, { Module: { locateFile: beside } });
  await loadLiteRt(beside('litert_wasm_internal.js'));
  model = await loadAndCompile(beside('selfie_segmenter_landscape.tflite'), { accelerator: 'wasm' });
  // The first run takes ten times as long, and would count as a slow one.
  await segment(model);
  return { type: 'ready' };
}

async function analyse(frame: ImageBitmap): Promise<PersonWorkerMessage> {
  const began = performance.now();
  sheet?.drawImage(frame, 0, 0, width, height);
  frame.close();
  if (!model || !sheet) throw new Error('AI not ready');
  const { data } = sheet.getImageData(0, 0, width, height);
  for (let at = 0; at < colors.length; at += 1) colors[at] = (data[at + Math.floor(at / 3)] ?? 0) / 255;
  return { type: 'mask', mask: await segment(model), milliseconds: performance.now() - began };
}

async function segment(segmenter: CompiledModel): Promise<Uint8Array> {
  const input = new Tensor(colors, [1, height, width, 3]);
  const outputs = await segmenter.run(input);
  const confidence = outputs[0]?.toTypedArray();
  const mask = confidence && new Uint8ClampedArray(confidence.map((share) => 255 * share));
  for (const tensor of [input, ...outputs]) tensor.delete();
  if (mask?.length !== width * height) throw new Error('Person mask unavailable');
  return new Uint8Array(mask.buffer);
}

self.onmessage = async ({ data }: MessageEvent<PersonWorkerOrder>) => {
  try {
    self.postMessage(await (data.type === 'init' ? load() : analyse(data.frame)));
  } catch (problem) {
    const unsaid = data.type === 'init' ? 'AI model unavailable' : 'AI inference unavailable';
    const message = (problem instanceof Error && problem.message) || unsaid;
    self.postMessage({ type: 'error', message } satisfies PersonWorkerMessage);
  }
};
