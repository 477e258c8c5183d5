import { bindSocket } from '../../helpers/lighting-companion/network/sockets.ts';

const SACN_PORT = 5568;
const UNIVERSE_AT = 113;
const SLOTS_AT = 126;

/** Hears sACN on an address of this computer's loopback, without a program of its own. */
export async function openDmxNode(address: string) {
  const socket = await bindSocket(address, SACN_PORT, { shared: true });
  const universes = new Map<number, { readonly slots: Buffer; readonly at: number }>();
  const pauses = new Map<number, number>();
  socket.on('message', (packet) => {
    const universe = packet.readUInt16BE(UNIVERSE_AT);
    const at = performance.now();
    const since = at - (universes.get(universe)?.at ?? at);
    pauses.set(universe, Math.max(pauses.get(universe) ?? 0, since));
    universes.set(universe, { slots: packet.subarray(SLOTS_AT), at });
  });
  return {
    /** The newest levels of a universe, from its first address on. */
    levels: (universe: number): readonly number[] => [...(universes.get(universe)?.slots ?? [])],
    /** The longest time between two packets of a universe, in milliseconds. */
    longestPause: (universe: number): number => pauses.get(universe) ?? Number.POSITIVE_INFINITY,
    /** Pauses count from here on. */
    forget: () => pauses.clear(),
    close: () => socket.close(),
  };
}
