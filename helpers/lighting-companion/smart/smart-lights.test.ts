/*
 * Checks, through the companion's own orders, two rules that its kinds of smart light share: a
 * lamp's address must be a private IPv4 one, and a simulation refuses to connect to lamps.
 */
import { expect, test } from 'vitest';
import { openCompanion } from '../testing/companion.ts';

// These run outside a namespace: every address is one of this computer.

const bulb = { id: 'bulb', localKey: '0123456789abcdef', version: '3.3', profile: 'auto' };

// Loopback is refused by number and by name.
test.each([
  ['/smart/connect', { provider: 'wled', ip: '127.0.0.1' }],
  ['/smart/connect', { provider: 'lifx', id: 'd073d5000001', ip: 'localhost' }],
  ['/geeni/connect', { ...bulb, ip: '127.0.0.1' }],
  ['/hue/inspect', { bridgeIp: '127.0.0.1' }],
])('%s takes only a private address', async (path, body) => {
  const { ask } = await openCompanion({ hueHardware: true });
  expect(await ask(path, body)).toEqual({ code: 400, text: 'Choose a private IPv4 address, such as 192.168.1.50.' });
});

test('a simulation has no smart lights, and can be disarmed all the same', async () => {
  // Hue hardware is enabled here, so that its refusal can only come from the simulation.
  const { ask, status } = await openCompanion({ simulation: true, hueHardware: true });
  const none = { available: false };
  expect(await status()).toMatchObject({ localSmart: none, geeni: none, hue: none });
  // The empty wish shows that the simulation is checked before the fields are.
  expect((await ask('/smart/connect', {})).text).toMatch('simulation');
  expect((await ask('/geeni/connect', {})).text).toMatch('simulation');
  expect((await ask('/hue/inspect', {})).text).toMatch('without Hue hardware');
  expect((await ask('/geeni/disarm', {})).code).toBe(200);
});
