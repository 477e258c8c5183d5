import { expect, test } from 'vitest';
import { proceduralBackgroundPresets, proceduralShaderParams } from '../../library/model/procedural-backgrounds.ts';
import { songPage } from '../../queue/model/song-lines.ts';
import { starterPsalm, starterSong } from '../../queue/model/starter.ts';
import { contrastOfPage } from '../../testing/page-contrast.ts';
import { ShaderRenderer } from '../media/shader-renderer.ts';
import { behindWords } from '../model/procedural.ts';
import { defaultProgramState } from '../model/program-state.ts';
import { sceneOf } from '../scene/scene.ts';

test('words can be read on every pattern', () => {
  const renderer = ShaderRenderer.open();
  const canvas = new OffscreenCanvas(96, 54).getContext('2d', { willReadFrequently: true });
  if (!renderer || !canvas) throw new Error('This browser draws no patterns');
  const pages = [songPage(starterSong, 0, 4), starterPsalm].flatMap((cue) =>
    sceneOf({ ...defaultProgramState, cue }).flatMap((part) =>
      part.kind === 'text' ? { title: cue.title, contrastOn: contrastOfPage(part) } : [],
    ),
  );
  const faint: string[] = [];
  for (const preset of proceduralBackgroundPresets) {
    const params = behindWords(proceduralShaderParams(preset));
    renderer.draw([{ style: preset.shaderStyle, params, time: 20, width: 96, height: 54 }]);
    canvas.drawImage(renderer.canvas, 0, 0);
    const ground = canvas.getImageData(0, 0, 96, 54);
    for (const { title, contrastOn } of pages) {
      const contrast = contrastOn(ground);
      if (contrast < 4) faint.push(`${title} on ${preset.category}, ${preset.name}: ${contrast.toFixed(2)}`);
    }
  }
  expect(pages).toHaveLength(2);
  expect(faint).toEqual([]);
});
