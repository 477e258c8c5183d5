import { expect, test } from 'vitest';
import { HUE_KEY } from '../../../../e2e/peers/lamps/hue.ts';
import { openVenue } from '../../testing/venue.ts';

const bridgeIp = '10.77.0.30';
const pairing = { bridgeIp, confirmLinkButton: true };
const lit = (lightId: string, more?: object) => ({ lightId, on: true, brightness: 0.4, ...more });
const oneLamp = { transitionMs: 0, states: [lit('nave')] };

async function openArmedBridge(context: Parameters<typeof openVenue>[0]) {
  const venue = await openVenue(context);
  const { lamps, order, refusal, status } = venue;
  await lamps('hue', bridgeIp);
  await order('/hue/inspect', { bridgeIp });
  const { fingerprintSha256 } = (await status()).hue?.certificate ?? {};
  expect(await refusal('/hue/pair', pairing)).toMatch('trust');
  expect(await refusal('/hue/trust', { fingerprintSha256: 'AB:CD', confirm: true })).toMatch('not the fingerprint');
  expect(await refusal('/hue/trust', { fingerprintSha256 })).toMatch('confirmed');
  await order('/hue/trust', { fingerprintSha256, confirm: true });
  expect(await refusal('/hue/pair', pairing)).toMatch('Press the link button');
  await lamps('change', bridgeIp, { pressed: true });
  await order('/hue/pair', pairing);
  expect(await refusal('/hue/recall', oneLamp)).toBe('Arm Hue output first.');
  expect(await refusal('/hue/arm')).toMatch('confirmed');
  await order('/hue/arm', { confirm: true });
  await lamps('heard', bridgeIp);
  return { ...venue, heard: () => lamps('heard', bridgeIp) as Promise<{ url: string; body: object }[]> };
}

test('each lamp gets of a look what it can show, also when another fails', async (context) => {
  const { lamps, order, refusal, status, heard, said } = await openArmedBridge(context);
  expect((await status()).hue).toMatchObject({
    bridge: { id: '001788fffe000001', ip: bridgeIp },
    lights: [
      { name: 'Nave', reachable: true },
      { name: 'Porch', reachable: true },
      { name: 'Tower', reachable: false },
    ],
  });

  const color = { red: 1, green: 0, blue: 0 };
  const states = [lit('tower', { kelvin: 2000 }), lit('nave', { color }), lit('porch', { color })];
  expect(await refusal('/hue/recall', { transitionMs: 1500, states })).toBe('The Hue bridge could not set Tower.');
  const faded = { on: { on: true }, dimming: { brightness: 40 }, dynamics: { duration: 1500 } };
  expect((await heard()).map(({ url, body }) => [url, body])).toEqual([
    ['/clip/v2/resource/light/tower', { ...faded, color_temperature: { mirek: 454 } }],
    ['/clip/v2/resource/light/nave', { ...faded, color: { xy: { x: 0.6401, y: 0.33 } } }],
    ['/clip/v2/resource/light/porch', faded],
  ]);

  const began = performance.now();
  await order('/hue/blackout', { transitionMs: 0, lightIds: Array(11).fill('nave') });
  expect(performance.now() - began).toBeGreaterThan(990);
  expect((await heard()).at(-1)?.body).toEqual({ on: { on: false }, dynamics: { duration: 0 } });

  await lamps('change', bridgeIp, { busy: 1 });
  await order('/hue/recall', oneLamp);
  expect((await heard()).map(({ url }) => url)).toEqual(Array(2).fill('/clip/v2/resource/light/nave'));
  await lamps('change', bridgeIp, { busy: 99 });
  const look = { transitionMs: 0, states: Array(5).fill(lit('nave')) };
  expect(await refusal('/hue/recall', look)).toBe('The Hue bridge could not set Nave.');
  expect(await heard()).toHaveLength(6);
  await lamps('change', bridgeIp, { busy: 0 });

  const long = refusal('/hue/recall', { transitionMs: 0, states: Array(128).fill(lit('nave')) });
  await expect.poll(heard).not.toEqual([]);
  await order('/hue/disarm');
  expect(await long).toMatch('called off');
  expect(said()).not.toMatch(HUE_KEY);
});

test('another certificate hears no request, and ends the session', async (context) => {
  const { lamps, refusal, status, heard } = await openArmedBridge(context);
  await lamps('change', bridgeIp, { impostor: true });
  const error = await refusal('/hue/recall', oneLamp);
  expect(error).toMatch('certificate has changed');
  expect(await heard()).toEqual([]);
  expect((await status()).hue).toEqual({
    available: true,
    paired: false,
    armed: false,
    tlsPinned: false,
    lights: [],
    error,
  });
});

test('the key goes when the console disconnects', async (context) => {
  const { booth, order, refusal } = await openArmedBridge(context);
  await order('/disconnect');
  await booth('newConsole');
  expect(await refusal('/hue/recall', oneLamp)).toBe('Pair a Hue bridge first.');
});
