import { lazyView } from '../kit/lazy-view.ts';
import { songStudio } from '../mixer/engine/song-studio.ts';
import { recorderPanel } from '../recorder/engine/recorder-panel.ts';
import type { Area } from '../shell/area.ts';
import { snapshotRegistry } from '../shell/engine/snapshot-registry.ts';
import { startAll } from '../shell/engine/start-all.ts';
import type { State } from '../state.ts';
import { songAccompaniment } from './engine/song-accompaniment.ts';
import { keepSongStored } from './engine/song-autosave.ts';
import { songEngine } from './engine/song-engine.ts';
import { songKeyboard } from './engine/song-keyboard.ts';
import { songSection } from './engine/song-section.ts';
import { songTracks } from './engine/song-tracks.ts';
import { studio } from './engine/studio.ts';

const isStudioInFront = ({ workspace, mixer }: State): boolean =>
  workspace.active === 'audio' && !workspace.adminOpen && mixer.songPanelOpen;

/** A backing track, built on the mixer that will play it. */
export const song: Area = {
  name: 'song',
  slots: { 'recorder-song': lazyView(() => import('./views/song-studio.tsx')) },
  start: startAll(
    (shell, { storage }, engines) => {
      const [engine, tracks] = [engines.get(songEngine), engines.get(songTracks)];
      engines.get(songStudio).seat(tracks);
      engines.get(recorderPanel).song.set(songAccompaniment(engine, tracks));
      return keepSongStored(shell, storage, engine);
    },
    (shell, _, engines) => {
      const engine = engines.get(songEngine);
      engine.show(isStudioInFront(shell.state));
      return shell.watch(isStudioInFront, (isShown) => engine.show(isShown));
    },
    (shell, _, engines) =>
      engines.get(snapshotRegistry).register('audio-song-arrangement', songSection(shell, engines.get(songEngine))),
    (_shell, _services, engines) => {
      engines.get(songKeyboard).resume();
      return () => {};
    },
    (_shell, _services, engines) => {
      const show = (event: Event) => 'detail' in event && engines.get(studio).showInstrument(String(event.detail));
      addEventListener('corvellan-open-song-instrument', show);
      return () => removeEventListener('corvellan-open-song-instrument', show);
    },
  ),
};
