// Puts the model that finds people, and what runs it, beside the worker that uses them.
import { copyFile, mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = fileURLToPath(new URL('..', import.meta.url));

const files = {
  'selfie_segmenter_landscape.tflite':
    'node_modules/@mediapipe/selfie_segmentation/selfie_segmentation_landscape.tflite',
  'litert_wasm_internal.js': 'node_modules/@litertjs/core/wasm/litert_wasm_internal.js',
  'litert_wasm_internal.wasm': 'node_modules/@litertjs/core/wasm/litert_wasm_internal.wasm',
  'LICENSE.txt': 'scripts/vision-license.txt',
};

/** @param {string} folder */
export async function installVision(folder) {
  await mkdir(folder, { recursive: true });
  await Promise.all(Object.entries(files).map(([name, source]) => copyFile(root + source, join(folder, name))));
}
