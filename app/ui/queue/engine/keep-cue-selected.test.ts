import { expect, test } from 'vitest';
import { openTestShell } from '../../testing/shell.ts';
import { defaultPlaylist } from '../model/playlists.ts';
import { starterQueueCues } from '../model/starter.ts';
import { keepCueSelected } from './keep-cue-selected.ts';

test('playlists that come back without the selected cue put their first one into Preview, from its start', () => {
  const { shell } = openTestShell();
  keepCueSelected(shell);
  const [, psalm, loop] = starterQueueCues;
  const playlists = [{ ...defaultPlaylist, cues: [psalm, loop] }];
  shell.run((state) => ({ state: { ...state, queue: { ...state.queue, playlists, selectedSongLineOffset: 8 } } }));
  expect(shell.state.queue).toMatchObject({ selectedCueId: psalm.id, selectedSongLineOffset: 0 });
});
