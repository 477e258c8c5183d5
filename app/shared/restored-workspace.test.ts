/*
 * Takes stored values through a backup and back, once with its list of `records` and once without.
 */
import { expect, test } from 'vitest';
import { backedUpWorkspace, storedValues } from './restored-workspace.ts';

const stored = {
  'corvellan-playlists': [{ name: 'Sunday' }],
  'corvellan-song-v1:ruth': '{"tempo":80}',
  'corvellan-song-keyboard-v1:ruth': true,
  'corvellan-lighting-v1:ruth': '{"scenes":[]}',
};

test('what a backup holds comes back as it was stored, texts as texts', () => {
  const backup = JSON.stringify(backedUpWorkspace('https://console.test', new Map(Object.entries(stored))));
  expect(storedValues(JSON.parse(backup))).toEqual(stored);
});

// Without `records` the look of the text decides: the song's opening brace gets it parsed, while
// the lighting key stays text despite its brace.
test('a backup that doesn’t tell texts from records brings both in a form that their areas read', () => {
  const { records: _, ...older } = backedUpWorkspace('https://console.test', new Map(Object.entries(stored)));
  expect(storedValues(older)).toEqual({ ...stored, 'corvellan-song-v1:ruth': { tempo: 80 } });
});
