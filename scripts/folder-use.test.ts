/*
 * Runs real child processes that meet at one address, since what is tested is how processes wait
 * for and replace each other. Each child reports over the IPC channel whether it came first, and
 * any message sent back makes it let others in. A child that is still waiting has reported
 * nothing, so silence is the sign of waiting. Children are ended by SIGKILL, which leaves them no
 * chance to tidy up.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { connect } from 'node:net';
import { setTimeout as wait } from 'node:timers/promises';
import { fileURLToPath } from 'node:url';
import { expect, onTestFinished, test } from 'vitest';
import { addressOf } from './folder-use.mjs';

const module = fileURLToPath(new URL('folder-use.mjs', import.meta.url));

/** A command that uses the folder: it says whether it came first, and lets others in when it is told anything. */
function command(address: string): ChildProcess {
  // `JSON.stringify` also escapes the NUL that a Linux address starts with; an argument of a
  // process can't contain it raw. The message listener keeps the child alive, as `enter` lets go
  // of its server.
  const script = `
    const { isFirst, letOthersIn } = await (await import(${JSON.stringify(module)})).enter(${JSON.stringify(address)});
    process.on('message', letOthersIn);
    process.send(isFirst);`;
  const child = spawn(process.execPath, ['--input-type=module', '-e', script], {
    stdio: ['ignore', 'ignore', 'inherit', 'ipc'],
  });
  onTestFinished(() => void child.kill('SIGKILL'));
  return child;
}

const cameFirst = async (child: ChildProcess) => (await once(child, 'message'))[0];

/** Somebody in the folder answers whoever comes. */
const isHeld = (address: string) =>
  new Promise<boolean>((resolve) => {
    const visitor = connect(address, () => resolve(true)).on('error', () => resolve(false));
    onTestFinished(() => void visitor.destroy());
  });

async function end(child: ChildProcess): Promise<void> {
  child.kill('SIGKILL');
  // Works only for a child that still runs: `exit` comes once, and waiting for it afterwards would
  // never end.
  await once(child, 'exit');
}

test.each(['linux', 'darwin'] as const)(
  'by the means of %s, one command sets up while others wait',
  async (platform) => {
    const address = addressOf(`${process.pid}`, platform);
    // Only this address is a file, and a killed holder leaves it behind.
    if (platform === 'darwin') onTestFinished(() => rmSync(address, { force: true }));
    const first = command(address);
    expect(await cameFirst(first)).toBe(true);

    const second = command(address);
    // Listens before the answer can come; a message without a listener would be lost.
    const heard = cameFirst(second);
    expect(await Promise.race([heard, wait(700, 'waits')])).toBe('waits');
    first.send('ready');
    expect(await heard).toBe(false);

    // The second still runs from the folder when the first has ended.
    await end(first);
    // The second takes the address only after it notices the closed connection, so this asks
    // repeatedly.
    await expect.poll(() => isHeld(address)).toBe(true);
    const third = command(address);
    expect(await cameFirst(third)).toBe(false);
    await Promise.all([end(second), end(third)]);
    expect(await cameFirst(command(address))).toBe(true);
  },
);

test('who waits for a set-up that fails does it in its place', async () => {
  const address = addressOf(`failing ${process.pid}`, 'linux');
  const first = command(address);
  await cameFirst(first);
  const second = command(address);
  const heard = cameFirst(second);
  await end(first);
  // The first never let anybody in. Its end closes the connection without `ready`, so the second
  // tries to listen again and succeeds.
  expect(await heard).toBe(true);
});
