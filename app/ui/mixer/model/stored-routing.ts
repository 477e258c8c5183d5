import { isFlag, isOneOf, isOptional, isRecordOf, readAs } from '../../../shared/check.ts';
import { type AudioRouting, type ChannelRoute, channelRole, isRouting } from './routing.ts';
import { goesToMaster, receiversOf } from './signal-flow.ts';

export const ROUTING_KEY = 'corvellan-audio-routing-v1';

/**
 * A routing with the word that its tracks hear their own inputs alone. Without it, it is from before: there, a bus that had
 * been made a track still carried its singers.
 */
export type KeptRouting = { readonly routing: AudioRouting; readonly ownInputs?: boolean };

export type StoredRouting = KeptRouting & { readonly version: 1 };

const isStoredRouting = isRecordOf<StoredRouting>({
  version: isOneOf([1]),
  routing: isRouting,
  ownInputs: isOptional(isFlag),
});

export const keptRouting = (routing: AudioRouting): KeptRouting => ({ routing, ownInputs: true });

/** A track of before through which somebody reaches the master is a bus again: all are heard as they were. */
export function keptRoutingOf({ routing, ownInputs }: KeptRouting): AudioRouting {
  if (ownInputs) return routing;
  const ids = Object.keys(routing.channels);
  const inBuses = receiversOf(routing, ids, 'bus');
  const isDirect = (id: string) => goesToMaster(routing, id, inBuses.has(id));
  const heardBy = ({ receives = {} }: ChannelRoute) => Object.keys(receives).filter((id) => receives[id]?.level);
  const carriers = Object.entries(routing.channels).filter(
    ([id, route]) => channelRole(routing, id) === 'track' && !heardBy(route).every(isDirect),
  );
  if (carriers.length === 0) return routing;
  const channels: Record<string, ChannelRoute> = { ...routing.channels };
  const change = (id: string, fields: Partial<ChannelRoute>) => {
    channels[id] = { ...(channels[id] ?? { bus: 'master', group: '', sends: {} }), ...fields };
  };
  for (const [id, route] of carriers) {
    change(id, { role: 'bus' });
    // Whoever went to the master beside it still does.
    for (const source of heardBy(route).filter(isDirect)) change(source, { masterEnabled: true });
  }
  return { ...routing, channels };
}

export function readStoredRouting(stored: unknown): AudioRouting | undefined {
  const kept = readAs(isStoredRouting, stored);
  return kept && keptRoutingOf(kept);
}
