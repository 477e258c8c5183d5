import { chmodSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, beforeEach, expect, test } from 'vitest';
import { portsFrom } from '../app/runtime/helper-greeting.ts';
import { settings } from '../app/settings.ts';
import type { HelperDoor, PageHelper } from '../app/shared/helper-door.ts';
import { operator } from './desktop.ts';
import { desktopForTests } from './fixture.ts';
import { needs } from './peers/needs.ts';
import { RtmpServer } from './peers/rtmp-server.ts';
import { openBoothSound } from './peers/sound-server.ts';
import { Stranger } from './peers/stranger.ts';
import { goLive, STREAM_KEY, storedDestinations } from './stream-booth.ts';

const [sound, Home] = await Promise.all([openBoothSound(), RtmpServer.open()]);
const stranger = new Stranger();
afterAll(async () => void (await Promise.all([sound, Home, stranger].map((peer) => peer.close()))));

const desktop = await desktopForTests({ prepare: async () => {} });
beforeEach(async (test) => {
  needs(test, 'root');
  if (desktop.isRunning) return;
  const { service, encoder, lighting } = desktop.ports;
  const helperPorts = [encoder, lighting].flatMap((port) => portsFrom(port).slice(0, 2));
  await stranger.listenAt([service, ...helperPorts]);
  // Older versions have made data folders that everybody may look into.
  for (const folder of [desktop.folder, desktop.data]) chmodSync(folder, 0o755);
  desktop.connectSound(sound);
  await desktop.start();
  await desktop.keep({ ...storedDestinations({ Home }), 'corvellan-halvane-streaming-settings': { fps: 5 } });
  await desktop.createAccount();
});

const doorOf = (name: PageHelper): Promise<HelperDoor> =>
  desktop.console.evaluate(`fetch('/api/helpers/${name}').then((reply) => reply.json()).then(({ door }) => door)`);

const secrets = [operator.email, operator.password, Home.url, STREAM_KEY];
const toldSecrets = () => secrets.filter((secret) => stranger.heard.includes(secret));

/** The film begins anew when its sender connects again. */
const isStreaming = async () => {
  const frames = async () => (await Home.received(STREAM_KEY).frames()).length;
  const before = await frames();
  await expect.poll(async () => ![0, before].includes(await frames())).toBe(true);
};

test('another user who listens at our ports first hears no secret, and stream and lights go on elsewhere', async () => {
  await desktop.console.reads('Encoder: Ready Lighting: Ready');
  await goLive(desktop);
  await isStreaming();
  expect(toldSecrets()).toEqual([]);
});

test('another user can neither touch the stream nor take the lights', async () => {
  const origin = settings.serviceOrigin;
  const json = { Origin: origin, 'Content-Type': 'application/json' };
  const orders = { encoder: ['/health', '/encoder/chunk', '/encoder/stop'], lighting: ['/discovery', '/disconnect'] };
  for (const name of ['encoder', 'lighting'] as const) {
    const { address } = await doorOf(name);
    for (const path of orders[name]) {
      const headers = { ...json, 'X-Corvellan-Discovery': '1', 'X-Corvellan-Client': 'stranger' };
      const answers = [{ method: 'GET' }, { method: 'POST', body: '{}' }].map((asked) =>
        stranger.ask({ url: address + path, headers, ...asked }),
      );
      expect(await Promise.all(answers), path).toMatchObject([{ status: 401 }, { status: 401 }]);
    }
  }

  // They may have an account of their own at the service, which any browser of this computer reaches.
  const [, service = ''] = /find this Corvellan at (\S+)/.exec(readFileSync(desktop.log, 'utf8')) ?? [];
  const account = JSON.stringify({ action: 'create', email: 'stranger@example.org', password: 'Monday-2026' });
  const { cookie = [] } = await stranger.ask({ url: `${service}/api/accounts`, method: 'POST', body: account });
  const headers = { Cookie: cookie.at(-1)?.split(';')[0] ?? '' };
  expect((await stranger.ask({ url: `${service}/api/accounts`, headers })).text).toContain('stranger@example.org');
  expect(await stranger.ask({ url: `${service}/api/helpers/encoder`, headers })).toMatchObject({ status: 403 });

  // The console's own way in: its port stands on the browser's command line. Wrong passwords there would lock it out.
  const [, port] =
    /127\.0\.0\.1:(\d+)/.exec(desktop.processes().find(({ command }) => /MAP/.test(command))?.command ?? '') ?? [];
  const asConsole = { ...headers, Host: new URL(origin).host };
  for (const path of ['/api/helpers/encoder', '/api/accounts']) {
    expect(await stranger.ask({ url: `https://127.0.0.1:${port}${path}`, headers: asConsole })).toEqual({
      code: 'ECONNRESET',
    });
  }
  const socketPath = join(desktop.data, 'hostline');
  expect(await stranger.ask({ url: 'http://localhost/api/settings', socketPath })).toEqual({ code: 'EACCES' });
  await isStreaming();
});

test('another user who takes the ports of helpers that died learns nothing by it', async () => {
  const doors = await Promise.all([doorOf('encoder'), doorOf('lighting')]);
  await stranger.listenAt(
    doors.map(({ address }) => Number(new URL(address).port)),
    { now: false },
  );
  for (const part of ['encoder', 'companion', 'service'] as const) desktop.kill(part);
  await expect
    .poll(() => doors.filter(({ address }) => stranger.heard.includes(`${new URL(address).port} taken`)))
    .toHaveLength(2);
  await desktop.console.reads('Encoder: Ready Lighting: Ready');
  await isStreaming();
  expect(toldSecrets()).toEqual([]);
});
