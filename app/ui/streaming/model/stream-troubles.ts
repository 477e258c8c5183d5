import type { Trouble } from '../../shell/model/trouble.ts';
import type { State } from '../../state.ts';

/** Destinations that get no stream, each with its reason, or why there is none at all, and recordings in danger. */
export function streamTroubles({ streaming }: State): readonly Trouble[] {
  const { live, lastError, destinations, deliveries, recordingTrouble, recordings } = streaming;
  const lost = destinations.flatMap(({ id, name }) => {
    const { state, reason, advice } = deliveries[id] ?? { reason: '' };
    // While it tries again, nothing arrives either.
    if (!live || !reason || (state !== 'failed' && state !== 'connecting')) return [];
    // What to do stands first: a small window has room for a few words.
    return [`${name} gets no stream${advice ? `; ${advice}` : ''}: ${reason}`];
  });
  const inDanger = destinations.flatMap(({ id, name }) => {
    const { state, advice } = deliveries[id] ?? {};
    return live && advice && (state === 'sending' || state === 'slow') ? [`${name}: ${advice}`] : [];
  });
  return [
    ...lost.map((sentence) => inStreaming(sentence, 'streaming-destinations')),
    ...inDanger.map((sentence) => ({ ...inStreaming(sentence, 'streaming-destinations'), tone: 'warn' as const })),
    ...(lastError ? [inStreaming(`Stream: ${lastError}`, 'streaming-control')] : []),
    ...[recordingTrouble, ...recordings.map(({ trouble }) => trouble)]
      .filter(Boolean)
      .map((sentence) => inStreaming(sentence, 'streaming-control')),
  ];
}

const inStreaming = (sentence: string, panel: string): Trouble => ({
  sentence,
  tone: 'error',
  place: { workspace: 'streaming', panel },
});
