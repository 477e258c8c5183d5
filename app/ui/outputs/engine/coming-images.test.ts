import { expect, onTestFinished, test, vi } from 'vitest';
import { imageCache } from '../../program/looks/images.ts';
import type { CompositeLayer } from '../../program/model/layer.ts';
import { layerOfKind } from '../../program/model/new-layer.ts';
import { addCueToPlaylist } from '../../queue/operations/cues.ts';
import { openTestShell } from '../../testing/shell.ts';
import { announceComingImages, loadComingImages } from './coming-images.ts';

const image = (name: string) => ({ ...layerOfKind('image', name), importedSource: `https://media.test/${name}.jpg` });

test('an output loads all images of the cue in Preview, whether it was open before the choice or not', async () => {
  const find = vi.spyOn(imageCache, 'find').mockReturnValue(undefined);
  const loaded = () => new Set(find.mock.calls.flat());
  const { shell } = openTestShell();
  const choose = (...layers: readonly CompositeLayer[]) => {
    const composition = { name: 'Slides', layers, duration: 40, loop: true };
    shell.run(addCueToPlaylist, { type: 'media', title: 'Slides', reference: '', content: '', composition });
  };
  onTestFinished(announceComingImages(shell));
  choose(image('first'), { ...image('hidden'), enabled: false }, { ...image('later'), start: 20 });
  onTestFinished(loadComingImages());
  await expect.poll(loaded).toEqual(new Set(['https://media.test/first.jpg', 'https://media.test/later.jpg']));
  choose(image('next'));
  await expect.poll(loaded).toContain('https://media.test/next.jpg');
});
