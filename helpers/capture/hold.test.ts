import { execFile, spawn } from 'node:child_process';
import { existsSync, readFileSync } from 'node:fs';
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

  const { holdListeners } = await import('./hold.ts');
  const held = holdListeners(process.pid);
  // It knows who listens where before it hears of changes.
  const commands = async () =>
    (await read('clients')).map(({ properties }: { properties: Record<string, string> }) => {
      const file = `/proc/${properties['application.process.id']}/cmdline`;
      return existsSync(file) ? readFileSync(file, 'utf8') : '';
    });
  await expect.poll(commands).toContain('pactl\0subscribe\0');
  for (const usual of ['Webcam', 'Desk', 'Webcam']) {
    await server.control('set-default-source', usual);
    await expect.poll(places).toEqual(['Desk', usual]);
  }
  await server.close();
  await held;
});
