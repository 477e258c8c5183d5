/*
 * Turns the Program state, the queue and the output channels into the feeds that the Screens
 * workspace draws. Every channel of one call is read from the same program message, so the feeds
 * describe a single moment. `inspect` supplies the part that live feeds and rehearsal cues share.
 * For a rehearsal, `rehearsalCues` lists the rundown, `rehearsed` picks a cue and its successor,
 * and `rehearsalFeeds` lays that pair over the live feeds, keeping only their ids and treatments.
 */
import { steady } from '../../../shared/keep.ts';
import { FOLLOW_MAIN } from '../../outputs/model/channels.ts';
import type { OutputChannel, OutputFeed, OutputState } from '../../outputs/model/output-channel.ts';
import { outputContent, type ProgramMessage, programMessage } from '../../outputs/model/program-message.ts';
import { type Production, programState } from '../../program/model/derived.ts';
import {
  cueInspectionMedia,
  type InspectionMedia,
  staticCompositionLayers,
  stillOutput,
} from '../../program/model/feed-preview.ts';
import type { ProgramState } from '../../program/model/program-state.ts';
import type { Cue, Playlist } from '../../queue/model/cue.ts';
import { activeCues } from '../../queue/model/playlists.ts';
import { songPage } from '../../queue/model/song-lines.ts';
import type { DefaultOutputs } from './presets.ts';

/** What a cue looks like from outside, without playing it. */
export type ScreenRehearsalCue = {
  readonly id: string;
  readonly title: string;
  readonly content: string;
  /** Its words alone don't tell what it shows. */
  readonly unsupported: boolean;
  readonly media?: InspectionMedia;
  /** A cue whose composition can be looked at frame by frame. */
  readonly staticComposition?: Cue;
  /** Absent where a picture would have to start a camera or play a film. */
  readonly visualPreview?: ProgramState;
};

/** What an output channel shows now. */
export type ScreenFeed = ScreenRehearsalCue & {
  readonly label: string;
  readonly treatment: OutputFeed;
  readonly nextTitle: string;
  readonly blackout: boolean;
  readonly clean: boolean;
  /** It doesn't follow Program. */
  readonly keepsOwnPicture?: boolean;
};

const END = 'End of rundown';

/**
 * An unknown or undefined id gives an empty object, so neither cue is set. On the last cue `next`
 * is undefined, as the index then points past the end; callers turn that into the end-of-rundown
 * title.
 */
export function currentAndNextCue<T extends { readonly id: string }>(
  cues: readonly T[],
  id: string | undefined,
): { readonly current?: T; readonly next?: T } {
  const index = cues.findIndex((cue) => cue.id === id);
  return index < 0 ? {} : { current: cues[index], next: cues[index + 1] };
}

/**
 * Callers spread this first and then override what differs for them, so the order of the spreads
 * matters. `staticComposition` holds the cue itself, but only when its layers pass the static
 * test; otherwise it is a falsy value.
 */
function inspect(state: ProgramState) {
  const { cue } = state;
  return {
    title: cue.title,
    content: cue.content,
    unsupported: cue.composition !== undefined,
    staticComposition: cue.composition && staticCompositionLayers(cue.composition.layers) && cue,
    visualPreview: stillOutput(state),
  };
}

function feedOf(channel: OutputChannel, message: ProgramMessage, playlists: readonly Playlist[]): ScreenFeed {
  const { id, label, feed: treatment, content, contentCueId } = channel;
  // The state is the one this channel gets out of the shared message, which needn't be the cue
  // that Program shows.
  const { state } = outputContent(message, { channel: id, receiver: null });
  // Either flag is enough. A clean feed loses its static composition below, and its media is
  // worked out with the same flag.
  const clean = state.streamClean || state.graphicsCleared;
  const feed = { id, label, treatment, blackout: state.blackout, clean, ...(content && { keepsOwnPicture: true }) };
  // A channel pointed at a cue that the message doesn't carry is reported as missing, rather than
  // shown with the cue that `state` holds. Channels with content of their own and those that
  // follow the main output skip this test. The early return leaves out media and previews, so
  // nothing wrong can be drawn.
  if (!content && contentCueId && contentCueId !== FOLLOW_MAIN && !message.channelCues[contentCueId]) {
    return { ...feed, title: 'Missing assigned content', nextTitle: 'Unavailable', content: '', unsupported: true };
  }
  // Every playlist is searched, and the first one that holds the cue decides what comes next. With
  // cues a, b in one list and b, c in a later one, b is followed by the end of the rundown, since
  // it is last in the first list. A cue found in no list ends there too.
  const place = playlists.map(({ cues }) => currentAndNextCue(cues, state.cue.id)).find(({ current }) => current);
  return {
    ...feed,
    ...inspect(state),
    ...(clean && { staticComposition: undefined }),
    nextTitle: place?.next?.title ?? END,
    media: cueInspectionMedia(state.cue, state.programBackground, clean),
  };
}

export const screenFeeds = steady((state: Production & { readonly outputs: OutputState }): readonly ScreenFeed[] => {
  const message = programMessage(state);
  return state.outputs.channels.map((channel) => feedOf(channel, message, state.queue.playlists));
});

/** The rundown as it would go out, a song with its first page. */
export const rehearsalCues = steady((state: Production): readonly ScreenRehearsalCue[] => {
  // Blackout and both clean flags are switched off, so that a rehearsal shows the cues even while
  // the live outputs are dark or cleared.
  const program = { ...programState(state), blackout: false, streamClean: false, graphicsCleared: false };
  // The picture is made from the first page, but `content` is set back to the whole text of the
  // cue afterwards. Id and media come from the whole cue as well.
  return activeCues(state.queue).map((cue) => ({
    ...inspect({ ...program, cue: songPage(cue, 0, state.queue.linesPerScroll) }),
    id: cue.id,
    content: cue.content,
    media: cueInspectionMedia(cue),
  }));
});

/** The chosen cue, else the first. */
export const rehearsed = (cues: readonly ScreenRehearsalCue[], chosenId: string) =>
  currentAndNextCue(cues, cues.some(({ id }) => id === chosenId) ? chosenId : cues[0]?.id);

/** The feeds as they would be with the rehearsed cue on all of them. None without a cue. */
export function rehearsalFeeds(
  feeds: readonly ScreenFeed[],
  { current, next }: ReturnType<typeof rehearsed>,
): readonly ScreenFeed[] {
  if (!current) return [];
  // `current` is spread first, so the feed's own id must follow it; otherwise every feed would
  // carry the cue's id and `resolveScreenFeed` could no longer find them by output. Blackout is
  // off whatever the live feed does, and clean depends on the treatment alone.
  return feeds.map(({ id, treatment }) => ({
    ...current,
    id,
    label: 'Rehearsal only',
    treatment,
    nextTitle: next?.title ?? END,
    blackout: false,
    clean: treatment === 'clean',
    visualPreview: treatment === 'clean' ? undefined : current.visualPreview,
  }));
}

export const resolveScreenFeed = (
  { outputId }: { readonly outputId: string | null },
  feeds: readonly ScreenFeed[],
): ScreenFeed | undefined => feeds.find(({ id }) => id === outputId);

export function defaultOutputs(channels: readonly OutputChannel[]): DefaultOutputs {
  // The first channel with the treatment wins, in channel order. Null means that there is none,
  // and a new screen then starts without an output.
  const first = (treatment: OutputFeed) => channels.find(({ feed }) => feed === treatment)?.id ?? null;
  return { audience: first('program'), stage: first('stage') };
}
