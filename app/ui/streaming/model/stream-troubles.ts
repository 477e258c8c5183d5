import type { Trouble } from '../../shell/model/trouble.ts';
import type { State } from '../../state.ts';

/** Destinations that get no stream, each with its reason, or why there is none at all. */
export function streamTroubles({ streaming }: State): readonly Trouble[] {
  const { live, lastError, destinations, deliveries } = streaming;
  const lost = destinations.flatMap(({ id, name }) => {
    const { state, reason } = deliveries[id] ?? { reason: '' };
    // While it tries again, nothing arrives either.
    if (!live || !reason || (state !== 'failed' && state !== 'connecting')) return [];
    return [`${name} gets no stream: ${reason}`];
  });
  return [
    ...lost.map((sentence) => inStreaming(sentence, 'streaming-destinations')),
    ...(lastError ? [inStreaming(`Stream: ${lastError}`, 'streaming-control')] : []),
  ];
}

const inStreaming = (sentence: string, panel: string): Trouble => ({
  sentence,
  tone: 'error',
  place: { workspace: 'streaming', panel },
});
