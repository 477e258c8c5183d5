import { execFile, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { expect, onTestFinished, test, vi } from 'vitest';
import { wait } from '../../app/shared/waiting.ts';
import { SoundServer } from '../../e2e/peers/sound-server.ts';

/** One of ours and a stranger listen to the desk. Who holds ours knows where, and hears what happens that much later. */
async function openRoom(usual: string, lateBySeconds: number) {
  const server = await SoundServer.open();
  onTestFinished(() => server.close());
  for (const label of ['Desk', 'Webcam']) await server.addMicrophone(label);
  await server.control('set-default-source', usual);
  for (const [name, value] of Object.entries(server.env)) vi.stubEnv(name, value);
  onTestFinished(() => void vi.unstubAllEnvs());

  const own = spawn('parec', ['--device=Desk', '--client-name=own'], { stdio: 'ignore' });
  onTestFinished(() => void own.kill());
  // Its parent ends at once. The server takes it along.
  await promisify(execFile)('sh', ['-c', 'parec --device=Desk --client-name=stranger >/dev/null 2>&1 &']);
  const read = async (kind: string) => JSON.parse(await server.control('-f', 'json', 'list', kind));
  const places = async () => {
    const [sources, listeners] = await Promise.all([read('sources'), read('source-outputs')]);
    const at = Object.fromEntries(
      listeners.map((one: { source: number; properties: Record<string, string> }) => [
        one.properties['application.name'],
        sources.find(({ index }: { index: number }) => index === one.source)?.name,
      ]),
    );
    return [at.own, at.stranger];
  };
  await expect.poll(places).toEqual(['Desk', 'Desk']);

  const folder = await mkdtemp(join(tmpdir(), 'hold-'));
  onTestFinished(() => rm(folder, { recursive: true }));
  const [slow, begun] = [join(folder, 'pactl'), join(folder, 'begun')];
  const { stdout: tool } = await promisify(execFile)('sh', ['-c', 'command -v pactl']);
  const delay = `[ "$1" = subscribe ] && touch '${begun}' && sleep ${lateBySeconds}`;
  await writeFile(slow, `#!/bin/sh\n${delay}\nexec ${tool.trim()} "$@"\n`, { mode: 0o755 });
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);

  vi.resetModules();
  const { holdListeners } = await import('./hold.ts');
  const held = holdListeners(process.pid);
  await expect.poll(() => existsSync(begun)).toBe(true);
  return { server, places, held };
}

test('whoever listens here stays at an input when the usual one changes, and a stranger moves on with it', async () => {
  const { server, places, held } = await openRoom('Desk', 1);
  for (const usual of ['Webcam', 'Desk', 'Webcam']) {
    await server.control('set-default-source', usual);
    await expect.poll(places).toEqual(['Desk', usual]);
  }
  await server.close();
  await held;
});

test.each(['Desk', 'Webcam'])(
  'a cable that slips gives its listeners back, with the %s as the usual input',
  async (usual) => {
    const { server, places } = await openRoom(usual, 0);
    await server.pull('Desk');
    await expect.poll(places).toEqual(['Webcam', 'Webcam']);
    await server.plug('Desk');
    await expect.poll(places).toEqual(['Desk', usual]);
    // Nor does anybody take them away again.
    await wait(300);
    expect(await places()).toEqual(['Desk', usual]);
  },
);
