import { DEFAULT_PLAYLIST_ID, defaultPlaylist, firstCueId } from './playlists.ts';
import type { NewCueForm, QueueState } from './queue-state.ts';
import { starterLayerStack } from './starter.ts';

export const emptyCueForm: NewCueForm = { title: '', reference: '', content: '', type: 'song' };

export function initialQueue(): QueueState {
  return {
    playlists: [defaultPlaylist],
    activePlaylistId: DEFAULT_PLAYLIST_ID,
    selectedCueId: firstCueId(defaultPlaylist.cues),
    lastSelectedCue: null,
    awaited: null,
    selectedSongLineOffset: 0,
    linesPerScroll: 4,
    layerStack: starterLayerStack,
    newCue: emptyCueForm,
    quickEditTarget: { type: 'cue' },
  };
}
