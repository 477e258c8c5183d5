/*
 * Drives LIFX and WLED lamps through the companion's orders, in a venue opened anew for each test,
 * and then asks the lamps themselves what became of them. An order's answer shows what the
 * companion believes, and `lamps('state', …)` what is so at the lamp. The tests cover the everyday
 * path, lamps that lose power in the middle of a command, and a search that gets an endless
 * answer.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { openVenue } from '../../testing/venue.ts';

const strip = { provider: 'wled', id: 'a1b2c3d4e5f6', ip: '10.77.0.11' };
const bulb = { provider: 'lifx', id: 'd073d5000001', ip: '10.77.0.12' };
const wish = ({ provider, id }: typeof strip, on: boolean, brightness: number) => ({
  key: `${provider}:${id}`,
  state: { on, brightness },
  confirm: true,
});

async function openLitVenue(context: Parameters<typeof openVenue>[0]) {
  const venue = await openVenue(context);
  await venue.lamps('wled', strip.ip, strip.id, 'Balcony');
  await venue.lamps('lifx', bulb.ip, bulb.id, 'Foyer');
  return venue;
}

test('lamps are found, keep their colour when dimmed, and tell what they did', async (context) => {
  const { lamps, order, refusal } = await openLitVenue(context);
  // The list follows the order of the providers and not of the answers, since each provider's
  // search is awaited as a whole.
  expect((await order('/smart/discover')).discovered).toEqual([
    { ...bulb, name: 'Foyer' },
    { ...strip, name: 'Balcony' },
  ]);
  // An empty name falls back to the lamp's own, here Balcony, while Door below replaces Foyer.
  // Connecting only reads, so the strip still shows its 128 of 255.
  await order('/smart/connect', { provider: 'wled', ip: strip.ip, name: '' });
  expect((await order('/smart/connect', { ...bulb, name: 'Door' })).lights).toMatchObject([
    { ...strip, name: 'Balcony', connected: true, state: { on: true, brightness: 128 / 255 } },
    { ...bulb, name: 'Door', connected: true, state: { on: true, brightness: 1 } },
  ]);

  await lamps('change', bulb.ip, { hue: 1234 });
  expect((await order('/smart/apply', wish(bulb, false, 0.2))).lights[1].state).toEqual({ on: false, brightness: 0.2 });
  // Hue 1234 was set at the lamp behind the companion's back and survives the dimming. Brightness
  // 0.2 of 65,535 is 13,107.
  expect(await lamps('state', bulb.ip)).toEqual({
    hue: 1234,
    saturation: 40_000,
    brightness: 13_107,
    kelvin: 2700,
    power: 0,
  });
  await order('/smart/apply', wish(strip, true, 0.2));
  // Brightness 0 is sent as off. The lamp keeps its earlier level, 51 of 255, and so reports 0.2.
  expect((await order('/smart/apply', wish(strip, true, 0))).lights[0].state).toEqual({ on: false, brightness: 0.2 });

  // Reading the list empties it, so the empty one expected below covers just the refused orders in
  // between.
  await lamps('heard', strip.ip);
  expect(await refusal('/smart/apply', { ...wish(strip, true, 1), confirm: undefined })).toMatch('confirmed');
  await lamps('wled', '10.77.0.13', 'ffffffffffff', 'Redirecting');
  // A redirect must not be followed, or the order would end up at the strip.
  await lamps('change', '10.77.0.13', { movedTo: strip.ip });
  expect(await refusal('/smart/connect', { provider: 'wled', ip: '10.77.0.13' })).toMatch('no WLED light');
  expect(await lamps('heard', strip.ip)).toEqual([]);

  // The same address now answers with another id, as when a router has handed it on. Neither order
  // may switch that lamp.
  await lamps('change', strip.ip, { mac: '000000000001' });
  expect(await refusal('/smart/apply', wish(strip, true, 1))).toMatch('Another light');
  expect(await refusal('/smart/connect', strip)).toMatch('Another light');
  expect(await lamps('state', strip.ip)).toMatchObject({ on: false });
});

test('a lamp without power fails in time, holds up nothing, and stays as it was when it is back', async (context) => {
  const { lamps, order, refusal, status } = await openLitVenue(context);
  for (const lamp of [strip, bulb]) {
    await order('/smart/connect', lamp);
    await lamps('unplug', lamp.ip);
    await lamps('heard', lamp.ip);
  }
  const failures = Promise.all([strip, bulb].map((lamp) => refusal('/smart/apply', wish(lamp, false, 0.1))));
  expect(await Promise.race([failures, status().then(() => 'the status')])).toBe('the status');
  // The wait yields undefined, so a refusal that takes longer than twelve seconds fails the
  // comparison.
  expect(await Promise.race([failures, wait(12_000)])).toEqual(Array(2).fill('The light did not answer.'));
  expect((await status()).localSmart?.lights).toMatchObject([{ connected: false }, { connected: false }]);

  for (const lamp of [strip, bulb]) await lamps('plugIn', lamp.ip);
  // What must not come can only be waited out.
  await wait(3000);
  for (const lamp of [strip, bulb]) expect(await lamps('heard', lamp.ip)).toEqual([]);
});

test('an answer without end to a search holds up no light', async (context) => {
  const { lamps, order, status } = await openLitVenue(context);
  await lamps('change', strip.ip, { isEndless: true });
  // Asks for the status about every 50 ms while the search runs, and returns the slowest answer in
  // milliseconds. The flag is set in `finally`, so a failed search ends the loop too.
  const longestWhileSearching = async () => {
    let isOver = false;
    const searching = order('/smart/discover').finally(() => {
      isOver = true;
    });
    let longest = 0;
    while (!isOver) {
      const began = performance.now();
      await status();
      longest = Math.max(longest, performance.now() - began);
      await wait(50);
    }
    expect((await searching).discovered).toHaveLength(2);
    return longest;
  };
  // A busy computer may hold one of them up by itself.
  await expect.poll(longestWhileSearching).toBeLessThan(1500);
});
