import { expect, test } from 'vitest';
import { seekTimelinePlayback } from '../../../shared/lighting/cue-timeline.ts';
import { createMemoryStore } from '../../shell/engine/memory-storage.ts';
import { StoreWriter } from '../../shell/engine/store-writer.ts';
import { newDesk } from '../model/desk-state.ts';
import { changeCueList } from '../model/playback/cue-edits.ts';
import { smallRig } from '../testing/rig.ts';
import { KeptPlayback } from './kept-playback.ts';

test('the light comes back although its cue was deleted just before the page went', () => {
  const storage = createMemoryStore();
  const kept = new KeptPlayback(storage, new StoreWriter(storage), 'ruth@church.test');
  const show = smallRig();
  const { playback } = seekTimelinePlayback(show, 'song', 70_000, false);
  kept.note({ playback, heard: { at: Date.now(), from: 'companion' } });
  const edited = changeCueList(show, 'song', { cues: show.cueLists[0]?.cues.slice(0, 1) });
  expect(kept.read({ ...newDesk(true), show: edited })?.playback).toMatchObject({
    listId: '',
    target: playback.target,
  });
});
