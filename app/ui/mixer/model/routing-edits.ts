import { Refusal, refuseUnless } from '../../../shared/refusal.ts';
import {
  type AudioGroup,
  type AudioRouting,
  type ChannelRoute,
  channelRole,
  channelRouteOf,
  receivesOf,
  type Send,
  type TrackRole,
  validateRouting,
} from './routing.ts';

// Each edit gives a routing that passes its check, or fails with the check's sentence.

type Routes = AudioRouting['channels'];

export const fullReceive: Send = { level: 1, pre: false };

export const without = <T>(record: Readonly<Record<string, T>>, ...keys: readonly string[]): Record<string, T> => {
  const gone = new Set(keys);
  return Object.fromEntries(Object.entries(record).filter(([key]) => !gone.has(key)));
};

const eachRoute = (routes: Routes, change: (route: ChannelRoute, id: string) => ChannelRoute): Routes =>
  Object.fromEntries(Object.entries(routes).map(([id, route]) => [id, change(route, id)]));

const receiving = (route: ChannelRoute, sourceId: string, receive: Send | undefined): ChannelRoute =>
  receive ? { ...route, receives: { ...route.receives, [sourceId]: receive } } : route;

function checked(routing: AudioRouting): AudioRouting {
  validateRouting(routing);
  return routing;
}

/** Whom a bus carries. */
function carried({ buses, channels }: AudioRouting): ReadonlySet<string> {
  const routing = { buses, groups: [], channels };
  const ids = Object.keys(channels);
  const inBuses = ids
    .filter((id) => channelRole(routing, id) === 'bus')
    .flatMap((id) => receivesOf(routing, id).map(([source]) => source));
  return new Set([...inBuses, ...ids.filter((id) => channels[id]?.bus !== 'master')]);
}

/** Whoever has lost the last bus since `before` goes to the master again: nobody falls silent because a bus does. */
function withoutLostVoices(before: AudioRouting, routing: AudioRouting): AudioRouting {
  const [had, has] = [carried(before), carried(routing)];
  const channels = eachRoute(routing.channels, (route, id) => {
    if (route.masterEnabled !== false || !had.has(id) || has.has(id)) return route;
    const { masterEnabled: _, ...direct } = route;
    return direct;
  });
  return checked({ ...routing, channels });
}

export const withRoutes = (routing: AudioRouting, routes: Routes): AudioRouting =>
  checked({ ...routing, channels: { ...routing.channels, ...routes } });

export const changeRoute = (routing: AudioRouting, channelId: string, fields: Partial<ChannelRoute>): AudioRouting =>
  withRoutes(routing, { [channelId]: { ...channelRouteOf(routing, channelId), ...fields } });

/** Without a receive, the channel no longer hears that source. */
export function setReceive(routing: AudioRouting, channelId: string, sourceId: string, receive?: Send): AudioRouting {
  const { receives = {} } = channelRouteOf(routing, channelId);
  return changeRoute(routing, channelId, {
    receives: receive ? { ...receives, [sourceId]: receive } : without(receives, sourceId),
  });
}

/** A bus or send lets a channel go. At its own strip a channel may well be sent nowhere. */
export const removeReceive = (routing: AudioRouting, channelId: string, sourceId: string): AudioRouting =>
  withoutLostVoices(routing, setReceive(routing, channelId, sourceId));

export const setTrackRole = (routing: AudioRouting, channelId: string, role: TrackRole): AudioRouting =>
  withoutLostVoices(routing, changeRoute(routing, channelId, { role }));

export function removeChannelRoute(routing: AudioRouting, ...channelIds: readonly string[]): AudioRouting {
  const channels = eachRoute(without(routing.channels, ...channelIds), (route) =>
    route.receives ? { ...route, receives: without(route.receives, ...channelIds) } : route,
  );
  return withoutLostVoices(routing, { ...routing, channels });
}

/** The tracks of a new bus reach the master only through it. */
export function routeTracksToNew(
  routing: AudioRouting,
  chosenIds: readonly string[],
  newId: string,
  role: Exclude<TrackRole, 'track'>,
): AudioRouting {
  const isNew = !chosenIds.includes(newId) && !routing.channels[newId];
  refuseUnless(chosenIds.length > 0 && isNew, 'Choose tracks and a new target');
  refuseUnless(
    chosenIds.every((id) => channelRole(routing, id) !== 'group'),
    'Select audio tracks, buses or sends rather than group masters',
  );
  const receives = Object.fromEntries(chosenIds.map((id) => [id, fullReceive]));
  const chosen = chosenIds.map((id) => [
    id,
    { ...channelRouteOf(routing, id), ...(role === 'bus' && { masterEnabled: false }) },
  ]);
  return withRoutes(routing, {
    ...Object.fromEntries(chosen),
    [newId]: { ...channelRouteOf(routing, newId), role, receives },
  });
}

/** The copy plays wherever its source does. That of a group master has no members, or they would be scaled twice. */
export function duplicateRoute(routing: AudioRouting, sourceId: string, newId: string): AudioRouting {
  refuseUnless(newId !== sourceId && !routing.channels[newId], 'Track ID already exists');
  const source = channelRouteOf(routing, sourceId);
  return withRoutes(routing, {
    ...eachRoute(routing.channels, (route) => receiving(route, newId, route.receives?.[sourceId])),
    [newId]: source.role === 'group' ? { ...source, receives: {} } : source,
  });
}

export function restoreRoute(routing: AudioRouting, earlier: AudioRouting, channelId: string): AudioRouting {
  refuseUnless(!routing.channels[channelId], 'Track already exists');
  return withRoutes(routing, {
    ...eachRoute(routing.channels, (route, id) =>
      receiving(route, channelId, earlier.channels[id]?.receives?.[channelId]),
    ),
    [channelId]: channelRouteOf(earlier, channelId),
  });
}

/**
 * A recalled routing, in which some channels have the way that they have now, as far as it leads somewhere there. A bus
 * among them carries no others from now on, unless a take records it.
 */
export function keepingRoutes(
  recalled: AudioRouting,
  { channels: routes, ...others }: AudioRouting,
  channelIds: readonly string[],
  recordedIds: readonly string[],
): AudioRouting {
  const present = {
    ...others,
    channels: eachRoute(routes, (route, id) => {
      if (!route.receives || !channelIds.includes(id) || recordedIds.includes(id)) return route;
      const strange = Object.keys(route.receives).filter((source) => !channelIds.includes(source));
      return { ...route, receives: without(route.receives, ...strange) };
    }),
  };
  return channelIds.reduce((routing, id) => {
    const bare = removeChannelRoute(routing, id);
    try {
      const { channels, ...buses } = restoreRoute(bare, present, id);
      const route = withoutLostVoices(present, { ...buses, channels }).channels[id];
      // All others have the way that is recalled: a click may be kept off the master.
      return {
        ...buses,
        channels: { ...without(channels, id), ...(present.channels[id] && route && { [id]: route }) },
      };
    } catch (problem) {
      if (problem instanceof Refusal) return bare;
      throw problem;
    }
  }, recalled);
}

/** A bus or a group, by its id. */
export function changeBus(routing: AudioRouting, id: string, fields: Partial<Omit<AudioGroup, 'id'>>): AudioRouting {
  const changed = <T extends AudioGroup>(one: T): T => (one.id === id ? { ...one, ...fields } : one);
  return checked({ ...routing, buses: routing.buses.map(changed), groups: routing.groups.map(changed) });
}

/** A bus or a group. */
export const removeBus = (routing: AudioRouting, id: string): AudioRouting =>
  withoutLostVoices(routing, {
    buses: routing.buses.filter((bus) => bus.id !== id),
    groups: routing.groups.filter((group) => group.id !== id),
    channels: eachRoute(routing.channels, (route) => ({
      ...route,
      bus: route.bus === id ? 'master' : route.bus,
      group: route.group === id ? '' : route.group,
      sends: without(route.sends, id),
    })),
  });
