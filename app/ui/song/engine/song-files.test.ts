import { expect, test, vi } from 'vitest';
import { openTestProduction } from '../../testing/production.ts';
import { defaultSongArrangement, defaultSongTrack } from '../model/arrangement.ts';
import { addClip, patchSongTrack } from '../model/song-edits.ts';
import { studio } from './studio.ts';

const onTrack = (id: string) => ({
  ...defaultSongArrangement(),
  tracks: { [id]: defaultSongTrack('instrument') },
});

test('the strips of a package that was taken back come with its own Redo, not with the next package', async () => {
  const { shell, engines } = openTestProduction([]);
  const { engine, files } = engines.get(studio);
  const count = shell.state.mixer.channels.length;
  const added = () => shell.state.mixer.channels.length - count;
  const openPackage = async (id: string) => {
    const song = addClip({ id, track: id, name: id, start: 0 })(onTrack(id), () => id);
    // Only a browser has the worker that reads it.
    vi.spyOn(engine.assets, 'readPackage').mockResolvedValueOnce({ song, strips: [] });
    await files.openSongPackage(new File([], id));
  };
  engine.edit(patchSongTrack('audio-channel-1', defaultSongTrack('instrument')));
  engine.edit(addClip({ id: 'verse', track: 'audio-channel-1', name: 'Verse', start: 0 }));

  await openPackage('wrong');
  const steps = (['undo', 'redo', 'undo'] as const).map((way) => {
    engine.step(way);
    return added();
  });
  expect(steps).toEqual([0, 1, 0]);
  await openPackage('right');
  expect(added()).toBe(1);
});
