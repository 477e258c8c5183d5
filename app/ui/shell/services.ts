import type { DesktopBridge } from '../../shared/bridge.ts';
import type { MidiAccess } from './engine/midi-access.ts';
import type { KeyValueStore } from './engine/storage.ts';

/** What every area's work may use of the world. Handed in, so that tests hand in their own. */
export type Services = {
  readonly storage: KeyValueStore;
  /** Absent in a plain browser. */
  readonly bridge: DesktopBridge | undefined;
  readonly fetch: typeof fetch;
  /** Absent where the browser has no MIDI. Only `MidiPorts` calls it; everybody else asks that. */
  readonly midi?: (options: { readonly sysex: boolean }) => Promise<MidiAccess>;
};
