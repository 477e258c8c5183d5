/*
 * Takes simulated Tuya bulbs of four protocol versions and three sets of data points through
 * search, import, connection, arming and looks. Each test opens its own venue, gives orders to the
 * companion and compares its answers with the points the bulbs hold. Besides the usual path, the
 * tests pin down what must not happen: keys in the output, commands before arming, and late
 * commands to a bulb that was away.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import type { TuyaBulb } from '../../../../e2e/peers/lamps/tuya.ts';
import { openVenue } from '../../testing/venue.ts';

const pointsOf = {
  A: { 1: false, 2: 'white', 3: 255, 4: 0, 5: 'ff00000000ffff' },
  B: { 20: false, 21: 'white', 22: 1000, 23: 0, 24: '000003e803e8' },
  C: { 1: false, 2: 255 },
};

/**
 * Numbers need two digits: the key then has 16 characters, the length of a Tuya local key.
 */
const bulbOf = (number: number, version: TuyaBulb['version'], profile: keyof typeof pointsOf): TuyaBulb => ({
  id: `bulb${number}`,
  ip: `10.77.0.${number}`,
  key: `secret-key-00-${number}`,
  version,
  points: pointsOf[profile],
});
/**
 * The order matters, as the tests pick bulbs by position, and the expected lists follow it.
 */
const bulbs = [bulbOf(21, '3.1', 'A'), bulbOf(22, '3.3', 'C'), bulbOf(23, '3.4', 'B'), bulbOf(24, '3.5', 'B')] as const;

const access = ({ id, ip, key, version }: TuyaBulb) => ({ id, ip, localKey: key, version, name: id, profile: 'auto' });
/**
 * One state for several bulbs, by default for all four. Bulbs that aren't connected may be among
 * them.
 */
const look = (state: object, some: readonly TuyaBulb[] = bulbs) => ({ states: some.map(({ id }) => ({ id, state })) });

test('bulbs of every protocol and profile obey, once output is enabled', async (context) => {
  const { lamps, booth, order, refusal, said } = await openVenue(context);
  for (const bulb of bulbs) await lamps('tuya', bulb);
  for (const bulb of bulbs.slice(1)) {
    expect(await booth('drivePlainly', bulb, { 9: 'seen' })).toMatchObject({ dps: { 9: 'seen' } });
    // The other key is just as long, so it is the bulb that fails to answer and not a check of the
    // form.
    expect(await refusal('/geeni/connect', { ...access(bulb), localKey: 'secret-key-other' })).toMatch(
      'did not answer',
    );
  }
  for (const bulb of bulbs) await order('/geeni/connect', access(bulb));
  const blue = { on: true, brightness: 0.6, color: '#0000ff' };
  expect(await refusal('/geeni/apply', look(blue))).toBe('Enable Geeni output first.');
  expect(await refusal('/geeni/arm')).toMatch('confirmed');
  await order('/geeni/arm', { confirm: true });

  const { lights } = await order('/geeni/apply', look(blue));
  const colored = { state: blue, capabilities: { color: true, temperature: true } };
  // The bulb with only a switch and a brightness takes what it can of the look and leaves out the
  // colour.
  const white = { state: { on: true, brightness: 0.6 }, capabilities: { color: false, temperature: false } };
  expect(lights).toMatchObject([colored, white, colored, colored]);
  const points = () => Promise.all(bulbs.map(({ ip }) => lamps('state', ip)));
  const blueB = { 20: true, 21: 'colour', 24: '00f003e80258' };
  // Brightness 0.6 becomes 163 on the second bulb, whose scale runs from 25 to 255: 25 + 0.6 ×
  // 230.
  expect(await points()).toMatchObject([
    { 1: true, 2: 'colour', 5: '00009900f0ff99' },
    { 1: true, 2: 163 },
    blueB,
    blueB,
  ]);

  // A look that names neither colour nor temperature leaves the bulb in its colour and only dims
  // it.
  await order('/geeni/apply', look({ on: true, brightness: 0.2 }));
  expect(await lamps('state', bulbs[3].ip)).toMatchObject({ 21: 'colour', 24: '00f003e800c8' });
  await order('/geeni/apply', look({ on: true, brightness: 0, temperature: 1 }));
  // Switching off changes nothing else. The brightness of 1 in this look isn't sent, so the points
  // below still show the 25 and 10 of the look before.
  await order('/geeni/apply', look({ on: false, brightness: 1 }));
  const coolB = { 20: false, 21: 'white', 22: 10, 23: 1000 };
  expect(await points()).toMatchObject([{ 1: false, 2: 'white', 3: 25, 4: 255 }, { 1: false, 2: 25 }, coolB, coolB]);
  expect(said()).not.toMatch('secret-key');
});

test('a found bulb is imported from the cloud, and its key goes with the console', async (context) => {
  const { lamps, booth, order, refusal, status, said } = await openVenue(context);
  // The fifth bulb only takes part in the search, and pairs the newest protocol here with the
  // smallest set of points.
  const all = [...bulbs, bulbOf(25, '3.5', 'C')];
  for (const bulb of all) await lamps('tuya', bulb);
  const { id, ip, key } = bulbs[2];
  const project = { clientId: 'project1', secret: 'secret-of-project' };
  await lamps('tuyaCloud', '10.77.0.40', { ...project, devices: { [id]: { name: 'Vestry', local_key: key } } });

  const { discovered } = await order('/geeni/discover');
  // Compared as sets, since bulbs are heard in no fixed order.
  expect(new Set(discovered)).toEqual(new Set(all.map(({ id, ip }) => ({ id, ip }))));
  const wish = { id, region: 'eu', ...project };
  expect(await refusal('/geeni/import-cloud', { ...wish, secret: 'secret-other' })).toMatch('refused');
  // The status shows the id and the name, but not the key.
  expect((await order('/geeni/import-cloud', wish)).imported).toEqual([{ id, name: 'Vestry' }]);
  // The wish holds neither key nor address: the key comes from the import and the address from the
  // search. The empty name gives way to the cloud's.
  const imported = { id, name: '', version: '3.4', profile: 'auto' };
  expect((await order('/geeni/connect-imported', imported)).lights).toMatchObject([{ name: 'Vestry', ip }]);
  await order('/geeni/arm', { confirm: true });

  await booth('fallSilent');
  await booth('newConsole');
  await expect.poll(() => booth('ask', '/status')).toMatchObject({ code: 200 });
  // A new console finds nothing of the old one's: output is disabled, and lamps and imported keys
  // are gone.
  expect((await status()).geeni).toMatchObject({ armed: false, lights: [], imported: [] });
  expect(await refusal('/geeni/connect-imported', imported)).toBe('Import the device first.');
  // Still empty, although the bulb was read when it was connected: the list holds commands and not
  // reads.
  expect(await lamps('heard', ip)).toEqual([]);
  expect(said()).not.toMatch('secret-');
});

test('a bulb without power fails the look, the others get it, and nothing waits for its return', async (context) => {
  const { network, lamps, order, refusal } = await openVenue(context);
  const [, dead, alive] = bulbs;
  for (const bulb of [dead, alive]) {
    await lamps('tuya', bulb);
    await order('/geeni/connect', access(bulb));
  }
  await order('/geeni/arm', { confirm: true });
  await lamps('unplug', dead.ip);
  // The refusal names just the bulb that failed. The one still alive has obeyed all the same, as
  // the next line shows.
  expect(await refusal('/geeni/apply', look({ on: true, brightness: 1 }))).toBe(`No answer from ${dead.id}.`);
  expect(await lamps('state', alive.ip)).toMatchObject({ 20: true });
  // Not even in the system's own buffers.
  expect(await network.booth.run('ss', '-Htn', 'dst', dead.ip)).toBe('');

  await lamps('plugIn', dead.ip);
  await order('/geeni/apply', look({ on: true, brightness: 0.5 }));
  // Having power again is not enough. The bulb was passed over in the look before, and a look for
  // it alone is refused until it is connected anew.
  expect(await refusal('/geeni/apply', look({ on: true, brightness: 1 }, [dead]))).toMatch('None of these');
  // What must not come can only be waited out.
  await wait(3000);
  expect(await lamps('heard', dead.ip)).toEqual([]);
});
