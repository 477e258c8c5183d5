import { isListOf, isNullOr, isNumber, isText } from '../../shared/check.ts';
import type { Area } from '../shell/area.ts';
import { projectValue } from '../shell/project-data.ts';
import { storedValue } from '../shell/stored.ts';
import { isCue } from './model/cue.ts';
import { isLayerStackEntry } from './model/layer-stack.ts';
import { withPlaylistOpen } from './model/playlists.ts';
import { isPlaylists, PLAYLIST_KEY, readPlaylists } from './model/stored-playlists.ts';

/** The running order. Its playlists are shared by every account of this computer, its place in them is not. */
export const queue: Area = {
  name: 'queue',
  stored: [
    storedValue({
      key: PLAYLIST_KEY,
      scope: 'computer',
      select: (state) => state.queue.playlists,
      apply(state, stored) {
        const playlists = readPlaylists(stored);
        return playlists && { ...state, queue: withPlaylistOpen({ ...state.queue, playlists }, playlists[0]) };
      },
    }),
  ],
  project: [
    projectValue('queue', 'playlists', isPlaylists),
    projectValue('queue', 'activePlaylistId', isText),
    projectValue('queue', 'selectedCueId', isText),
    projectValue('queue', 'lastSelectedCue', isNullOr(isCue)),
    projectValue('queue', 'selectedSongLineOffset', isNumber),
    projectValue('queue', 'linesPerScroll', isNumber),
    projectValue('queue', 'layerStack', isListOf(isLayerStackEntry), 'layers'),
  ],
};
