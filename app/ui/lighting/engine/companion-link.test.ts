import { expect, onTestFinished, test, vi } from 'vitest';
import { openCompanion } from '../../../../helpers/lighting-companion/testing/companion.ts';
import { freePort } from '../../../keeper/free-port.ts';
import { openTestProduction } from '../../testing/production.ts';
import { lightingConsole } from './lighting-console.ts';

test('programs that may play the lights by OSC still may when the page has loaded anew', async () => {
  const { ask, companion, fallSilent } = await openCompanion({ oscPort: await freePort() });
  fallSilent();
  const pairing = { url: 'http://127.0.0.1:7000', token: 'a'.repeat(64) };
  vi.stubGlobal('fetch', async (url: string, { body, headers }: RequestInit) => {
    const client = new Headers(headers).get('X-Corvellan-Client') ?? '';
    const { code, text } = await ask(url.replace(pairing.url, ''), body && JSON.parse(String(body)), { client });
    return new Response(text, { status: code });
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  const { link } = openTestProduction([]).engines.get(lightingConsole);

  await link.pair(pairing);
  await link.rememberOsc('obey');
  for (const _ of ['reloaded', 'lost']) {
    link.drop();
    await expect.poll(() => companion.status().oscEnabled).toBe(false);
    await link.pair(pairing);
    expect(link.status.get()).toMatchObject({ oscEnabled: true, oscApply: true });
  }
  link.drop();
});
