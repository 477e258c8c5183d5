import { isFlag, isOneOf, isRecordOf, isText } from '../../../shared/check.ts';
import { asRecord } from '../../../shared/record.ts';
import type { Cue, CueType, Playlist } from './cue.ts';
import type { LayerStackEntry } from './layer-stack.ts';

export type NewCueForm = {
  readonly title: string;
  readonly reference: string;
  readonly content: string;
  readonly type: CueType;
};

/**
 * What the Quick Edit panel edits. `timeline`: it was opened in the Compositor, and shows there too. `ofCue`: the layer
 * is the cue's, though Preview shows the stack of the layer mode.
 */
export type QuickEditTarget =
  | { readonly type: 'cue' }
  | {
      readonly type: 'composition-layer';
      readonly layerId: string;
      readonly timeline: boolean;
      readonly ofCue?: boolean;
    }
  | { readonly type: 'live-layer'; readonly layerId: string };

/** A passage that is being looked up. While one of `previewIds` is in Preview, it comes there. */
export type AwaitedCue = {
  readonly id: string;
  readonly title: string;
  readonly previewIds: readonly string[];
  /** Milliseconds since 1970. */
  readonly askedAt: number;
};

/** The running order, and where Preview stands in it. */
export type QueueState = {
  readonly playlists: readonly Playlist[];
  readonly activePlaylistId: string;
  readonly selectedCueId: string;
  /** The cue that was in Preview before, for Undo. */
  readonly lastSelectedCue: Cue | null;
  /** What was last asked for, until it comes. */
  readonly awaited: AwaitedCue | null;
  readonly selectedSongLineOffset: number;
  readonly linesPerScroll: number;
  readonly layerStack: readonly LayerStackEntry[];
  readonly newCue: NewCueForm;
  readonly quickEditTarget: QuickEditTarget;
};

export const isNewCueForm = isRecordOf<NewCueForm>({
  title: isText,
  reference: isText,
  content: isText,
  type: isOneOf(['song', 'bible', 'media', 'announcement']),
});

export function isQuickEditTarget(value: unknown): value is QuickEditTarget {
  const { type, layerId, timeline, ofCue = false } = asRecord(value);
  if (type === 'composition-layer') return isText(layerId) && isFlag(timeline) && isFlag(ofCue);
  return type === 'cue' || (type === 'live-layer' && isText(layerId));
}
