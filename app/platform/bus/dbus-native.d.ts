// What the library can do beyond the few calls that its own declarations name.
import type { EventEmitter } from 'node:events';
import type { Socket } from 'node:net';

declare module '@homebridge/dbus-native' {
  export type BusMessage = {
    readonly destination?: string;
    readonly path: string;
    readonly interface: string;
    readonly member: string;
    readonly signature?: string;
    readonly body?: readonly unknown[];
  };

  export type InterfaceDescription = {
    readonly name: string;
    /** What each takes and gives, as signatures. */
    readonly methods: Readonly<Record<string, readonly [string, string]>>;
    readonly properties: Readonly<Record<string, string>>;
  };

  export interface MessageBus {
    /** Given by the bus when it answers the greeting. */
    readonly name: string;
    /** Emits the body of each signal under the name that `mangle` gives it. */
    readonly signals: EventEmitter;
    mangle(signal: Pick<BusMessage, 'path' | 'interface' | 'member'>): string;
    exportInterface(object: object, path: string, description: InterfaceDescription): void;
  }

  export function createClient(options: { readonly stream: Socket }): MessageBus;
}
