import type { Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { createAdaptorServer } from '@hono/node-server';
import { createService, type ServiceOptions } from './app.ts';

export type ListenOptions = {
  /** 0 takes a free one. */
  readonly port: number;
  /** Whether other devices may connect. */
  readonly openToNetwork?: boolean;
};

/** Starts the service; fails when the port is taken. */
export async function startService({ port, openToNetwork = false, ...options }: ServiceOptions & ListenOptions) {
  const service = createService(options);
  const server = createAdaptorServer({ fetch: service.fetch }) as Server;
  try {
    await new Promise<void>((resolve, reject) => {
      server.once('error', reject);
      server.listen(port, openToNetwork ? undefined : '127.0.0.1', resolve);
    });
  } catch (error) {
    service.close();
    throw error;
  }
  return {
    address: `http://127.0.0.1:${(server.address() as AddressInfo).port}`,
    /** Answers without the network. */
    fetch: service.fetch,
    async close(): Promise<void> {
      await new Promise((resolve) => {
        server.close(resolve);
        server.closeAllConnections();
      });
      service.close();
    },
  };
}
