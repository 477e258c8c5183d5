import { bakeColorStack, type ColorStack } from '../model/color-stack.ts';

self.onmessage = ({ data }: MessageEvent<ColorStack>) => {
  const cube = bakeColorStack(data);
  self.postMessage(cube, { transfer: [cube.table.buffer] });
};
