import { expect, test } from 'vitest';
import { takeSelected } from '../../program/operations/take.ts';
import { pageLyrics } from '../../queue/operations/lyrics.ts';
import { openTestShell } from '../../testing/shell.ts';
import { goToFirstLine } from './go-to-section.ts';

test('words that are asked for again go on air again, after Program was stepped on', () => {
  const { shell } = openTestShell((state) => ({ ...state, queue: { ...state.queue, linesPerScroll: 2 } }));
  shell.run((state) => {
    const playlists = state.queue.playlists.map((list) => ({
      ...list,
      cues: list.cues.map((cue) => ({ ...cue, content: 'one\ntwo\nthree\nfour' })),
    }));
    return { state: { ...state, queue: { ...state.queue, playlists } } };
  });
  shell.run(takeSelected);
  shell.run(pageLyrics, 1, 'live');
  expect(shell.state.program.liveSongLineOffset).toBe(2);
  shell.run(goToFirstLine);
  shell.run(takeSelected);
  expect(shell.state.program.liveSongLineOffset).toBe(0);
});
