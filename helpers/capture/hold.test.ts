import { execFile, spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { promisify } from 'node:util';
import { expect, onTestFinished, test, vi } from 'vitest';
import { SoundServer } from '../../e2e/peers/sound-server.ts';

test('whoever listens here stays at an input when the usual one changes, and a stranger moves on with it', async () => {
  const server = await SoundServer.open();
  onTestFinished(() => server.close());
  for (const label of ['Desk', 'Webcam']) await server.addMicrophone(label);
  await server.control('set-default-source', 'Desk');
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
  const delay = `[ "$1" = subscribe ] && touch '${begun}' && sleep 1`;
  await writeFile(slow, `#!/bin/sh\n${delay}\nexec ${tool.trim()} "$@"\n`, { mode: 0o755 });
  vi.stubEnv('PATH', `${folder}:${process.env.PATH}`);

  const { holdListeners } = await import('./hold.ts');
  const held = holdListeners(process.pid);
  // It knows who listens where, and a busy computer lets it hear of changes later.
  await expect.poll(() => existsSync(begun)).toBe(true);
  for (const usual of ['Webcam', 'Desk', 'Webcam']) {
    await server.control('set-default-source', usual);
    await expect.poll(places).toEqual(['Desk', usual]);
  }
  await server.close();
  await held;
});
