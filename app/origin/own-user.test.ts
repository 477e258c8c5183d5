/*
 * Checks on Linux, over real loopback connections, that an accepted socket is traced to the user
 * who opened its other end. A listener keeps the sockets it accepts, and the tests poll for a
 * fresh verdict on each, in order of arrival, until the list is as expected.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { type AddressInfo, connect, createServer, type Socket } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { isOfOwnUser } from './own-user.ts';

async function listen(host: string) {
  const held: Socket[] = [];
  // The sockets stay held because one that has closed gets `false` on Linux; an error that nobody
  // listens for would end the run.
  const server = createServer((socket) => void held.push(socket.on('error', () => {})));
  await once(server.listen(0, host), 'listening');
  onTestFinished(() => {
    for (const socket of held) socket.destroy();
    server.close();
  });
  return { port: (server.address() as AddressInfo).port, users: () => held.map((socket) => isOfOwnUser(socket)) };
}

test.runIf(process.platform === 'linux').each([
  ['127.0.0.1', '127.0.0.1'],
  ['::', '127.0.0.1'],
  ['::', '::1'],
  ['127.0.0.1', '::ffff:127.0.0.1'],
])('who listens on %s knows its own user, who calls %s', async (host, called) => {
  const { port, users } = await listen(host);
  const caller = connect(port, called);
  onTestFinished(() => void caller.destroy());
  await expect.poll(users).toEqual([true]);
});

/** Holds a connection between the same ports, from another address. */
const HOLDER = `
  const [port, localPort] = process.argv.slice(1).map(Number);
  const socket = require('node:net').connect({ port, host: '127.0.0.1', localAddress: '127.0.0.2', localPort });
  socket.on('connect', () => console.log('held')).on('error', console.log);`;

// Only the superuser can play two users.
test.runIf(process.platform === 'linux' && process.getuid?.() === 0)(
  'another user is told apart, and shuts nobody out by a connection whose ports look the same',
  async () => {
    const { port, users } = await listen('127.0.0.1');
    const own = connect(port, '127.0.0.1');
    // Connected first, so that its local port is known for the child to reuse and its verdict
    // leads the list.
    await once(own, 'connect');
    const nobody = spawn(process.execPath, ['-e', HOLDER, String(port), String(own.localPort)], {
      uid: 65_534,
      cwd: '/',
    });
    onTestFinished(() => {
      nobody.kill();
      own.destroy();
    });
    // A failed connection prints its error instead, so the verdicts are polled only once both
    // connections stand.
    expect(String((await once(nobody.stdout, 'data'))[0])).toBe('held\n');
    await expect.poll(users).toEqual([true, false]);
  },
);
