import { createHash, randomBytes, randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { describe, expect, test } from 'vitest';
import { MEDIA_PART_BYTES, REMOTE_CONTROL_PATH } from '../../../app/shared/remote-relay.ts';
import { openRemote, ruth } from '../testing/remote.ts';

const next = { type: 'queue.next' };
const state = { queues: { name: 'Live', items: [], uploadsEnabled: true }, audio: { name: 'Audio', items: [] } };

describe('pairing', () => {
  test('only its signed-in owner, with its token, is the computer of a session', async () => {
    const { browser, console, credentials, host, data } = await openRemote();
    const stranger = browser();
    const poll = { action: 'host-poll', ...credentials };
    expect((await stranger.post(REMOTE_CONTROL_PATH, { action: 'create' })).status).toBe(401);
    expect((await stranger.post(REMOTE_CONTROL_PATH, poll)).status).toBe(401);
    await stranger.post('/api/accounts', { ...ruth, email: 'naomi@example.org' });
    expect((await stranger.post(REMOTE_CONTROL_PATH, poll)).body).toEqual({
      ok: false,
      error: 'Sign in to use Remote',
    });
    expect((await host('host-poll', { hostToken: 'guess' })).body.ended).toBe(true);
    // The desktop program's own console goes on when its session has ended.
    expect((await console().post(REMOTE_CONTROL_PATH, poll)).status).toBe(200);
    expect((await console().post(REMOTE_CONTROL_PATH, { ...poll, hostToken: 'guess' })).body.ended).toBe(true);
    expect((await host('constructor')).status).toBe(400);
    expect((await host('host-poll')).status).toBe(200);
    expect(readFileSync(join(data, 'service.db'), 'latin1')).not.toContain(credentials.hostToken);
  });

  test('a link lasts ten minutes, or until there is a new one; paired phones stay', async () => {
    const { clock, host, join, pair } = await openRemote();
    const phone = await pair('queues');
    const { joinToken } = (await host('invite')).body;
    expect((await join()).body.ended).toBe(true);
    expect((await join(joinToken)).status).toBe(200);
    clock.now += 10 * 60_000;
    expect((await join(joinToken)).body.ended).toBe(true);
    expect((await phone.poll()).scopes).toEqual(['queues']);
    expect((await host('host-poll')).body.devices).toMatchObject([
      { id: phone.device, name: 'Noah', approved: true, scopes: '["queues"]' },
      { approved: false, scopes: '[]' },
    ]);
  });

  test('a phone sees and does what it was granted, and nothing once it is disconnected', async () => {
    const { host, pair } = await openRemote();
    const [waiting, sound, words] = [await pair(), await pair('audio'), await pair('queues')];
    await host('host-poll', { state });
    expect((await waiting.poll()).state).toEqual({});
    expect((await sound.poll()).state).toEqual({ audio: state.audio });
    for (const phone of [waiting, sound]) expect((await phone.send(next)).status).toBe(403);
    expect((await sound.ask('phone-poll', { device: words.device })).status).toBe(410);
    expect((await sound.ask('approve', { scopes: ['queues'] })).status).toBe(410);
    expect((await host('approve', { device: sound.device, scopes: ['admin'] })).status).toBe(400);

    await words.send(next);
    await host('revoke', { device: words.device });
    expect((await host('host-poll')).body.commands).toEqual([]);
    expect((await words.poll()).ended).toBe(true);
    await host('close');
    expect([(await sound.poll()).ended, (await host('host-poll')).body.ended]).toEqual([true, true]);
  });

  test('a phone that two accounts know may do what the one whose console is here has granted', async () => {
    const { browser, clock, host, pair } = await openRemote();
    const phone = await pair('queues', 'audio');
    const naomi = browser();
    await naomi.post('/api/accounts', { ...ruth, email: 'naomi@example.org' });
    const { id: session, hostToken, joinToken } = (await naomi.post(REMOTE_CONTROL_PATH, { action: 'create' })).body;
    const hers = (action: string, fields = {}) =>
      naomi.post(REMOTE_CONTROL_PATH, { action, session, hostToken, ...fields });
    const { device } = (await phone.ask('join', { session, joinToken, name: 'Noah' })).body;
    clock.now += 1000;
    await hers('host-poll', { state });
    expect(await phone.poll()).toMatchObject({ scopes: [], state: {} });
    await hers('approve', { device, scopes: ['audio'] });
    expect(await phone.poll()).toMatchObject({ scopes: ['audio'], state: { audio: state.audio } });
    expect((await phone.send(next)).status).toBe(403);

    // Whoever has it now has typed another name.
    await phone.ask('join', { session, joinToken, name: 'Miriam' });
    expect((await hers('host-poll')).body.devices).toMatchObject([{ id: device, name: 'Miriam', approved: true }]);

    await hers('revoke', { device });
    expect(await phone.poll()).toMatchObject({ connected: false, state: {} });
    await host('host-poll', { state });
    await hers('approve', { device: phone.device, scopes: ['audio'] });
    expect(await phone.poll()).toMatchObject({ connected: true, scopes: ['queues', 'audio'] });

    // A console that is only silent leaves its phones to no other that was open beside it.
    await phone.ask('join', { session, joinToken, name: 'Noah' });
    for (let second = 0; second < 10; second += 1) {
      await hers('host-poll', { state });
      clock.now += 1000;
    }
    expect(await phone.poll()).toMatchObject({ connected: false, scopes: ['queues', 'audio'] });
  });

  test('strangers who fill the list push out each other, and keep nobody from joining', async () => {
    const { host, join, pair } = await openRemote();
    const phones = async () => (await host('host-poll')).body.devices;
    const approved = await pair('queues');
    const helper = await pair();
    for (let count = 0; count < 40; count += 1) await join(undefined, '192.168.1.66');
    expect(await phones()).toHaveLength(12);
    expect((await helper.poll()).scopes).toEqual([]);

    for (let device = 0; device < 40; device += 1) await join(undefined, `192.168.1.${100 + device}`);
    const late = await pair('audio');
    expect(await phones()).toHaveLength(32);
    expect([(await approved.poll()).scopes, (await late.poll()).scopes]).toEqual([['queues'], ['audio']]);
    await host('invite');
    expect(await phones()).toHaveLength(2);
  });

  test('phones hear when the computer is away, and a state that is none is refused', async () => {
    const { clock, host, pair } = await openRemote();
    const phone = await pair('audio');
    await host('host-poll', { state });
    expect((await host('host-poll', { state: { audio: { name: 'A' } } })).body.error).toBe('Invalid remote catalog');
    clock.now += 8000;
    expect((await phone.poll()).connected).toBe(false);
    await host('host-poll');
    expect(await phone.poll()).toMatchObject({ connected: true, state: { audio: state.audio } });
  });
});

describe('a command', () => {
  test('is handed out once, however often it is sent and asked for', async () => {
    const { host, pair } = await openRemote();
    const phone = await pair('queues');
    await Promise.all([phone.send(next, 'one'), phone.send(next, 'one')]);
    const polls = await Promise.all([host('host-poll'), host('host-poll')]);
    expect(polls.flatMap(({ body }) => body.commands)).toMatchObject([
      { device_id: phone.device, command: JSON.stringify(next), remainingMs: 8000 },
    ]);
    await phone.send(next, 'one');
    expect((await phone.send({ type: 'queue.previous' }, 'one')).status).toBe(409);
    expect((await host('host-poll')).body.commands).toEqual([]);
  });

  test.each([['x'.repeat(161)], [{ deep: [[]] }]])(
    'travels without a value that none could use (%#)',
    async (value) => {
      const { host, pair } = await openRemote();
      await (await pair('queues')).send({ ...next, value });
      expect((await host('host-poll')).body.commands).toMatchObject([{ command: JSON.stringify(next) }]);
    },
  );

  test('that is late is dropped, and one without an answer is never called done or undone', async () => {
    const { clock, host, pair } = await openRemote();
    const phone = await pair('queues');
    const { ticket } = await phone.poll();
    await phone.send(next, 'unanswered');
    await host('host-poll');
    await phone.send(next, 'late');
    clock.now += 8000;
    expect((await host('host-poll')).body.commands).toEqual([]);
    const expired = { id: 'late', ok: false, message: 'Command expired; nothing replayed' };
    expect((await phone.poll()).results).toEqual([expired]);
    clock.now += 60_000;
    expect((await phone.poll()).results).toMatchObject([
      { message: expect.stringContaining('may have applied') },
      expired,
    ]);
    clock.now += 3_600_000;
    expect((await phone.ask('command', { id: 'unanswered', ticket, command: next })).status).toBe(409);
  });

  test('is not run again after a restart, which the pairing outlives', async () => {
    const { host, pair, restart } = await openRemote();
    const phone = await pair('queues');
    const request = { id: 'one', command: next, ticket: (await phone.poll()).ticket };
    await phone.ask('command', request);
    expect((await host('host-poll', { state })).body.needsState).toBe(false);
    await restart();
    expect((await phone.ask('command', request)).status).toBe(409);
    expect((await host('host-poll')).body).toMatchObject({ commands: [], needsState: true });
    expect((await phone.send(next)).status).toBe(200);
  });
});

describe('a file', () => {
  const bytes = randomBytes(MEDIA_PART_BYTES + 100);
  const parts = [bytes.subarray(0, MEDIA_PART_BYTES), bytes.subarray(MEDIA_PART_BYTES)] as const;
  const file = { id: randomUUID(), name: 'Cross.png', contentType: 'image/png', size: bytes.length, target: 'layer' };
  const { id } = file;

  async function open() {
    const remote = await openRemote();
    const phone = await remote.pair('queues');
    await remote.host('host-poll', { state });
    await phone.ask('media-begin', { file });
    const send = async (part: 0 | 1) =>
      (await phone.ask('media-part', { id, part, data: parts[part].toString('base64') })).status;
    return { ...remote, phone, send, listed: async () => (await remote.host('media-list')).body.files };
  }

  test('reaches the computer when it is whole, and once', async () => {
    const { host, phone, send, listed } = await open();
    expect([await send(1), await send(0), await send(0)]).toEqual([400, 200, 200]);
    expect(await listed()).toEqual([]);
    expect((await phone.ask('media-begin', { file })).body.part).toBe(1);
    await send(1);
    expect(await listed()).toEqual([{ ...file, parts: 2 }]);
    expect((await host('media-read', { id, part: 1 })).body).toEqual({
      data: parts[1].toString('base64'),
      sha256: createHash('sha256').update(parts[1]).digest('hex'),
    });
    expect((await host('media-status', { id })).status).toBe(200);
    await host('media-saved', { id });
    await phone.ask('media-begin', { file });
    expect(await listed()).toEqual([]);
    expect((await phone.poll()).results).toMatchObject([{ id, ok: true }]);
  });

  test.each([
    ['says so', ['media-failed']],
    ['has tried three times', ['media-list', 'media-list', 'media-list']],
  ])('is given up when the computer %s', async (_, actions) => {
    const { host, phone, send, listed } = await open();
    await send(0);
    await send(1);
    for (const action of actions) await host(action, { id });
    expect(await listed()).toEqual([]);
    expect((await phone.poll()).results).toMatchObject([{ id, ok: false }]);
  });

  test('is withdrawn with the right to send it', async () => {
    const { host, phone, send } = await open();
    await send(0);
    await send(1);
    await host('approve', { device: phone.device, scopes: ['audio'] });
    expect((await host('media-status', { id })).status).toBe(404);
    expect((await phone.ask('media-begin', { file })).status).toBe(403);
  });

  test.each([{ id: '../x' }, { contentType: 'image/svg+xml' }, { size: 100 * 2 ** 20 + 1 }, { target: 'home-logo' }])(
    'with %j is refused',
    async (fields) => {
      const { phone } = await open();
      expect((await phone.ask('media-begin', { file: { ...file, id: randomUUID(), ...fields } })).status).toBe(400);
    },
  );
});

test('a phone gets the state only when it is new, and with the answer to a command', async () => {
  const { host, pair } = await openRemote();
  const phone = await pair('queues');
  const stateOf = (name: string) => ({ queues: { name, items: [] } });
  await host('host-poll', { state: stateOf('Before') });
  const { stateTag: known } = await phone.poll();
  expect((await phone.ask('phone-poll', { known })).body).not.toHaveProperty('state');
  await host('ack', { id: 'any', ok: true, message: '', state: stateOf('After') });
  expect((await phone.ask('phone-poll', { known })).body.state).toEqual(stateOf('After'));
});
