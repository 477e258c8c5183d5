import { useCallback, useSyncExternalStore } from 'react';
import type { BuiltinRack } from '../engine/builtin-rack.ts';
import type { Vst3Rack } from '../engine/vst3-rack.ts';

export const useChain = (rack: BuiltinRack, stripId: string) =>
  useSyncExternalStore(rack.subscribe, () => rack.chainOf(stripId));

export const usePlugins = (rack: Vst3Rack, chainId: string) => ({
  list: useSyncExternalStore(rack.subscribe, () => rack.chainOf(chainId)),
  trouble: useSyncExternalStore(rack.subscribe, () => rack.troubleOf(chainId)),
  process: useSyncExternalStore(rack.subscribe, () => rack.processOf(chainId)),
});

/** What a processor says is looked at so often. `read` answers with the same thing while nothing is new. */
export function usePolled<T>(milliseconds: number, read: () => T): T {
  const subscribe = useCallback(
    (look: () => void) => {
      const timer = setInterval(look, milliseconds);
      return () => clearInterval(timer);
    },
    [milliseconds],
  );
  return useSyncExternalStore(subscribe, read);
}
