import { once } from 'node:events';
import { createServer } from 'node:net';
import { expect, test } from 'vitest';
import { freePort } from './free-port.ts';

test('a port is not given out again before its process comes to listen on it', async () => {
  // Enough of them that ports drawn by chance would meet.
  const ports: number[] = [];
  while (ports.length < 350) ports.push(await freePort());
  expect(new Set(ports).size).toBe(ports.length);

  const server = createServer().listen(ports[0], '127.0.0.1');
  await once(server, 'listening');
  server.close();
});
