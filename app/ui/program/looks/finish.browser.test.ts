import { expect, test } from 'vitest';
import { composed, ground, kinds } from '../gallery/scenes.ts';
import type { KeyframeParameter } from '../model/keyframe.ts';
import type { CompositeLayer } from '../model/layer.ts';
import { PicturePainter } from '../paint/picture-painter.ts';
import { pictureOf } from '../scene/picture.ts';
import { loadFaces } from './faces.ts';
import { cleared, newCanvas } from './sheet.ts';

const size = { width: 960, height: 540 };
const painter = new PicturePainter(() => undefined);

function titleAt(position: number, own: Partial<CompositeLayer>) {
  const title = { ...kinds['animated-title'], effect: 'none', start: 0, duration: 20, ...own };
  const program = composed([ground(), title], { playing: false, position, startedAt: 0 });
  const picture = pictureOf(program, { now: 0, shownSince: 0 });
  const brush = cleared(newCanvas(), size.width, size.height);
  painter.paint(brush, picture);
  return {
    tile: [...painter.strokes(picture, size)].findLast((stroke) => stroke.kind === 'tile')?.tile,
    pixels: brush.getImageData(0, 0, size.width, size.height).data,
  };
}

const differing = (a: Uint8ClampedArray, b: Uint8ClampedArray): number =>
  a.filter((value, at) => Math.abs(value - (b[at] ?? 0)) > 16).length;

test.each<[KeyframeParameter, number]>([
  ['rotateX', 50],
  ['rotateY', -40],
  ['depth', 74],
  ['layerBlur', 3],
  ['layerBlur', 14],
])(
  'on its way through %s %i a title looks as if it rested there, and is not painted anew',
  async (parameter, value) => {
    await loadFaces();
    const keyframes = [
      { id: 'from', parameter, time: 0, value: 0 },
      { id: 'to', parameter, time: 20, value: 2 * value },
    ];
    const [passing, resting] = [titleAt(10, { keyframes }), titleAt(10, { [parameter]: value })];
    const wholeChange = differing(titleAt(0, { keyframes }).pixels, resting.pixels);
    expect(differing(passing.pixels, resting.pixels)).toBeLessThan(wholeChange / 20);
    expect(titleAt(10.02, { keyframes }).tile).toBe(passing.tile ?? expect.unreachable());
  },
);
