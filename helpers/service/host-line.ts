import { once } from 'node:events';
import { chmodSync, rmSync } from 'node:fs';
import type { Server } from 'node:http';
import { connect } from 'node:net';
import { createAdaptorServer, type HttpBindings } from '@hono/node-server';
import { LONGEST_REQUEST_MS } from './uploads/form.ts';

export type HostAnswer = (request: Request, env: HttpBindings) => Response | Promise<Response>;

/**
 * Hears the host by a socket in the data folder. At a port, whoever listened first would read the operator's password.
 * Nothing when another service of the same folder hears it already.
 */
export async function openHostLine(address: string, answer: HostAnswer): Promise<Server | undefined> {
  if (await isAnswered(address)) return undefined;
  const isFile = !address.startsWith('\\');
  // Left behind by a service that was killed.
  if (isFile) rmSync(address, { force: true });
  const server = createAdaptorServer({ fetch: (request, env) => answer(request, env as HttpBindings) }) as Server;
  server.requestTimeout = LONGEST_REQUEST_MS;
  await once(server.listen(address), 'listening');
  if (isFile) chmodSync(address, 0o600);
  return server;
}

async function isAnswered(address: string): Promise<boolean> {
  const call = connect(address);
  const isTaken = await once(call, 'connect').then(
    () => true,
    () => false,
  );
  call.destroy();
  return isTaken;
}
