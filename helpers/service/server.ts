import type { Server } from 'node:http';
import type { AddressInfo } from 'node:net';
import { createAdaptorServer } from '@hono/node-server';
import { orUndo } from '../../app/shared/endings.ts';
import { createService, type ServiceOptions } from './app.ts';
import { type HostAnswer, openHostLine } from './host-line.ts';
import { limitPatience } from './patience.ts';

export type ListenOptions = {
  /** 0 takes a free one. */
  readonly port: number;
  /** Where it hears the host besides. */
  readonly hostLine?: string;
};

/** Starts the service; fails when the port is taken. */
export async function startService({ port, hostLine, ...options }: ServiceOptions & ListenOptions) {
  const service = createService(options);
  const server = createAdaptorServer({ fetch: service.fetch }) as Server;
  limitPatience(server);
  const listen = () =>
    new Promise<void>((resolve, reject) => {
      server.once('error', reject);
      server.listen(port, service.network.isWhollyOpen ? undefined : '127.0.0.1', resolve);
    });
  await orUndo(listen, () => service.close());
  // Without the second listener this computer can still run its service.
  const problem = await service.network.follow();
  if (problem) console.error(problem);
  const address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
  const answerHost: HostAnswer = (request, env) => service.fetch(request, { ...env, ownAddress: address });
  // Without it browsers still have their service.
  const line = hostLine && (await openHostLine(hostLine, answerHost).catch(console.error));
  return {
    address,
    /** Answers without the network. */
    fetch: service.fetch,
    async close(): Promise<void> {
      await Promise.all([server, ...(line ? [line] : [])].map(end));
      await service.close();
    },
  };
}

function end(server: Server): Promise<unknown> {
  return new Promise((resolve) => {
    server.close(resolve);
    server.closeAllConnections();
  });
}
