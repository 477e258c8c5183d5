import { expect, test } from 'vitest';
import { READABLE } from '../../../shared/contrast.ts';
import { motionBackgroundPresets } from '../../library/model/motion-backgrounds.ts';
import { proceduralBackgroundPresets, proceduralShaderParams } from '../../library/model/procedural-backgrounds.ts';
import { songPage } from '../../queue/model/song-lines.ts';
import { starterPsalm, starterSong } from '../../queue/model/starter.ts';
import { contrastOfPage } from '../../testing/page-contrast.ts';
import { paintGround } from '../looks/ground.ts';
import { ShaderRenderer } from '../media/shader-renderer.ts';
import { behindWords } from '../model/procedural.ts';
import { defaultProgramState } from '../model/program-state.ts';
import { sceneOf } from '../scene/scene.ts';

const [width, height] = [96, 54];

/** Every background that is shipped as a recipe: patterns as they move, and painted ones. */
function* shippedGrounds(): Generator<{ readonly name: string; readonly ground: ImageData }> {
  const renderer = ShaderRenderer.open();
  const brush = new OffscreenCanvas(width, height).getContext('2d', { willReadFrequently: true });
  if (!renderer || !brush) throw new Error('This browser draws no patterns');
  for (const preset of proceduralBackgroundPresets) {
    const params = behindWords(proceduralShaderParams(preset));
    renderer.draw([{ style: preset.shaderStyle, params, time: 20, width, height }]);
    brush.drawImage(renderer.canvas, 0, 0);
    yield { name: `${preset.category}, ${preset.name}`, ground: brush.getImageData(0, 0, width, height) };
  }
  brush.scale(width / 1920, height / 1080);
  for (const { name, id: style, color } of motionBackgroundPresets) {
    paintGround(brush, { kind: 'ground', style, color, strength: 1 }, { width: 1920, height: 1080 });
    yield { name, ground: brush.getImageData(0, 0, width, height) };
  }
}

test('words can be read on every background', () => {
  const pages = [songPage(starterSong, 0, 4), starterPsalm].flatMap((cue) =>
    sceneOf({ ...defaultProgramState, cue }).flatMap((part) =>
      part.kind === 'text' ? { title: cue.title, contrastOn: contrastOfPage(part) } : [],
    ),
  );
  const faint = [...shippedGrounds()].flatMap(({ name, ground }) =>
    pages
      .map(({ title, contrastOn }) => ({ title, contrast: contrastOn(ground) }))
      .filter(({ contrast }) => !(contrast >= READABLE))
      .map(({ title, contrast }) => `${title} on ${name}: ${contrast.toFixed(2)}`),
  );
  expect(pages).toHaveLength(2);
  expect(faint).toEqual([]);
});
