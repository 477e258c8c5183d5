// Puts the model that finds people, and what runs it, beside the worker that uses them.
import { copyFile, mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

const here = fileURLToPath(new URL('.', import.meta.url));
const runner = join(here, '../../node_modules/@litertjs/core/wasm');

/** Each with the folder that it comes from. */
const files = {
  'selfie_segmenter_landscape.tflite': here,
  'LICENSE.txt': here,
  'litert_wasm_internal.js': runner,
  'litert_wasm_internal.wasm': runner,
};

/** @param {string} folder */
export async function installVision(folder) {
  await mkdir(folder, { recursive: true });
  await Promise.all(Object.entries(files).map(([name, from]) => copyFile(join(from, name), join(folder, name))));
}
