import { refuseUnless } from '../../../shared/refusal.ts';
import {
  type AudioGroup,
  type AudioRouting,
  type ChannelRoute,
  channelRole,
  channelRouteOf,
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

export const setTrackRole = (routing: AudioRouting, channelId: string, role: TrackRole): AudioRouting =>
  changeRoute(routing, channelId, { role });

export function removeChannelRoute(routing: AudioRouting, ...channelIds: readonly string[]): AudioRouting {
  const channels = eachRoute(without(routing.channels, ...channelIds), (route) =>
    route.receives ? { ...route, receives: without(route.receives, ...channelIds) } : route,
  );
  return checked({ ...routing, channels });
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

/** A bus or a group, by its id. */
export function changeBus(routing: AudioRouting, id: string, fields: Partial<Omit<AudioGroup, 'id'>>): AudioRouting {
  const changed = <T extends AudioGroup>(one: T): T => (one.id === id ? { ...one, ...fields } : one);
  return checked({ ...routing, buses: routing.buses.map(changed), groups: routing.groups.map(changed) });
}

/** A bus or a group. What played into it goes to the master again. */
export const removeBus = ({ buses, groups, channels }: AudioRouting, id: string): AudioRouting =>
  checked({
    buses: buses.filter((bus) => bus.id !== id),
    groups: groups.filter((group) => group.id !== id),
    channels: eachRoute(channels, (route) => ({
      ...route,
      bus: route.bus === id ? 'master' : route.bus,
      group: route.group === id ? '' : route.group,
      sends: without(route.sends, id),
    })),
  });
