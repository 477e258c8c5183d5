import type { ProgramState } from '../../program/model/program-state.ts';
import type { OutputFeed } from './output-channel.ts';

export const outputFeeds: readonly OutputFeed[] = ['program', 'clean', 'stage'];

/** A clean feed shows its background even while graphics are cleared: there are none in it. */
export function applyFeedTreatment(state: ProgramState, feed: OutputFeed): ProgramState {
  if (feed === 'clean') return { ...state, graphicsCleared: false, streamClean: true };
  if (feed === 'stage') return { ...state, programBackground: null, streamClean: false };
  return state;
}

export function outputFeedLabel(feed: OutputFeed): string {
  if (feed === 'clean') return 'Clean feed';
  return feed === 'stage' ? 'Stage confidence' : 'Program with graphics';
}

export function receiverLabel(feed: OutputFeed): string {
  if (feed === 'clean') return 'Clean Feed';
  return feed === 'stage' ? 'Stage Display' : 'Program Screen';
}

/** The feed that a receiver's address asks for. */
export function receiverFeed(receiver: string | null): OutputFeed {
  return outputFeeds.find((feed) => feed === receiver) ?? 'program';
}
