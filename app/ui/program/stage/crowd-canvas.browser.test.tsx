import { expect, test } from 'vitest';
import { draw } from '../../testing/draw.ts';
import { film } from '../../testing/film.ts';
import { composed, ground, kinds } from '../gallery/scenes.ts';
import type { CompositeLayer } from '../model/layer.ts';
import { CompositeCanvas } from './composite-canvas.tsx';
import { Stage } from './stage.tsx';

/** Small and off to the side, with sparks, and blending with what lies behind. */
const crowd = Array.from(
  { length: 20 },
  (_, index): CompositeLayer => ({ ...kinds.element, id: `symbol-${index}`, x: -30, scale: 30, layerBlend: 'screen' }),
);

type Layers = readonly CompositeLayer[];

const began = Date.now();

const stages = {
  'an output': (layers: Layers) => (
    <Stage program={composed(layers, { playing: true, position: 0, startedAt: began })} />
  ),
  'the editing stage': (layers: Layers) => (
    <CompositeCanvas layers={layers} currentTime={0} playing startedAt={began} />
  ),
};

test.each(Object.entries(stages))('on %s a crowd shares one canvas, and its video plays on', async (_, stage) => {
  const video = ground({ importedSource: await film(), importedMediaType: 'video', effect: 'none', duration: 3600 });
  const screen = (layers: Layers) => <div style={{ width: 480, height: 270 }}>{stage(layers)}</div>;
  const show = draw(screen([video]));
  const player = document.querySelector('video');
  show(screen([video, ...crowd]));
  expect(document.querySelector('video')).toBe(player);
  expect(document.querySelectorAll('[role=img][aria-label=cross]')).toHaveLength(crowd.length);

  const [canvas, ...more] = document.querySelectorAll('canvas');
  expect(more).toEqual([]);
  const colors = new Set<string>();
  const seen = () => colors.add(String(canvas?.getContext('2d')?.getImageData(400, 135, 1, 1).data)).size;
  await expect.poll(seen).toBeGreaterThan(3);
});
