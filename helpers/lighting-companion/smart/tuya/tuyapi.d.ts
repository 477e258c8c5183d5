// The parts of the library that its own declarations leave out.

declare module 'tuyapi/lib/config.js' {
  const config: { readonly UDP_KEY: Buffer };
  export default config;
}

declare module 'tuyapi/lib/message-parser.js' {
  class MessageParser {
    constructor(options: { readonly key: Buffer | string; readonly version: string });
    /**
     * The result is a list, so a caller can't count on exactly one packet, and it has to check a
     * payload's shape before using it.
     */
    parse(bytes: Buffer): { readonly payload: unknown }[];
  }
  const codec: { readonly MessageParser: typeof MessageParser };
  export default codec;
}

declare module 'tuyapi/index.js' {
  import { EventEmitter } from 'node:events';
  import type { Socket } from 'node:net';

  export default class TuyaDevice extends EventEmitter {
    constructor(options: { id: string; ip: string; key: string; version: string; issueGetOnConnect: boolean });
    /** From the first `connect` on. */
    protected client: Socket | undefined;
    /**
     * Protected like `client`, so a subclass can call or override it, while other code can't reach
     * it.
     */
    protected _packetHandler(packet: unknown): void;
    connect(): Promise<boolean>;
    disconnect(): void;
    isConnected(): boolean;
    get(options: { schema: true }): Promise<unknown>;
    /**
     * `data` maps numbers of data points to their new values, the shape that `pointsFor` returns.
     */
    set(options: { multiple: true; data: object }): Promise<unknown>;
  }
}
