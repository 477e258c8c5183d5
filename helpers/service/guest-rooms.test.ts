/*
 * Plays a host and their guests against a service that is opened anew for each test. `openRoom`
 * signs the host up, creates a room and hands out helpers bound to it. Guests get in by the
 * invitation; the host then calls them, which raises their generation, and the signals of both
 * sides must carry that number. Each side fetches its mail by polling, with the `seq` of the last
 * signal it had as cursor. Limits of time are reached by moving a clock, not by waiting.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { guestInvitePattern, guestRoomIdPattern } from '../../app/shared/guest-room.ts';
import { asRecord } from '../../app/shared/record.ts';
import { openService } from './testing/service.ts';

const ruth = { action: 'create', email: 'ruth@example.org', name: 'Ruth', password: 'Sunday-2026' };
const offer = { type: 'offer', sdp: 'v=0 host' };
const answer = { type: 'answer', sdp: 'v=0 guest' };
/**
 * The port tells one candidate from the next, so that a lost or misplaced one shows in a
 * comparison.
 */
const candidate = (port: number) => ({ type: 'ice', candidate: { candidate: `candidate:1 1 udp 1 10.0.0.2 ${port}` } });
const listOf = (value: unknown) => (Array.isArray(value) ? value.map(asRecord) : []);

async function openRoom(options?: Parameters<typeof openService>[0]) {
  const service = await openService(options);
  const console = service.browser();
  await console.post('/api/accounts', ruth);
  const { body: created } = await console.post('/api/guest-room', { action: 'create' });
  // Later spreads win: the `fields` of a call override `own`, which overrides the room. So a test
  // can send a wrong token in place of the guest's real one.
  const as =
    (browser: typeof console, own = {}) =>
    (action: string, fields = {}) =>
      browser.post('/api/guest-room', { action, room: created.id, ...own, ...fields });
  const host = as(console);
  // A fresh browser for each knock: the cookie of an earlier guest could lead back to that same
  // guest. Without an `invite` the room's first link is used, even after it was replaced.
  const knock = (name: string, invite = created.invite) => as(service.browser())('join', { invite, name });
  return {
    ...service,
    created,
    as,
    host,
    knock,
    poll: async (cursor: unknown = 0, after: unknown = null) => (await host('poll', { cursor, after })).body,
    async join(name: string) {
      const { body } = await knock(name);
      const { id } = asRecord(body.guest);
      // `reconnect` starts a new attempt and raises the guest's generation by one: 0 after
      // joining, 1 after the first call.
      const connect = () => host('state', { guest: id, state: 'preview', reconnect: true });
      // This browser never got the cookie that was set at joining, so the token in the body alone
      // stands for the guest.
      return { id, connect, says: as(service.browser(), { token: body.token }) };
    },
  };
}

test('a guest joins by the link, connects with the host, and hears that they are on air', async () => {
  const { created, host, poll, join } = await openRoom();
  expect(created).toMatchObject({ iceServers: [], relay: false });
  expect(created.id).toMatch(guestRoomIdPattern);
  expect(created.invite).toMatch(guestInvitePattern);
  // Spaces at the ends, a line break and a mark that turns the direction of writing: the host must
  // see a plain "Anna Lee".
  const anna = await join('  Anna\n\u202eLee ');
  expect((await poll()).guests).toEqual([{ id: anna.id, name: 'Anna Lee', generation: 0 }]);
  // Nobody has called Anna yet, so even her current number, 0, doesn't let her send.
  expect((await anna.says('guest-signal', { generation: 0, payload: answer })).status).toBe(409);

  expect((await anna.connect()).body.guest).toEqual({ id: anna.id, name: 'Anna Lee', generation: 1 });
  await host('signal', { guest: anna.id, generation: 1, payload: offer });
  const { body: heard } = await anna.says('guest-poll', { cursor: 0 });
  expect(heard).toMatchObject({ state: 'preview', generation: 1, signals: [{ payload: offer }] });
  await anna.says('guest-signal', { generation: 1, payload: answer });
  await anna.says('guest-signal', { generation: 1, payload: candidate(1) });

  const signals = listOf((await poll()).signals);
  expect(signals).toMatchObject([{ sender: anna.id, generation: 1, payload: answer }, { payload: candidate(1) }]);
  // With the answer's `seq` as cursor, the answer counts as received and the candidate alone is
  // left.
  expect((await poll(signals[0]?.seq)).signals).toEqual(signals.slice(1));
  // A new link makes the console count from 0 again: an answer applied twice would break the call.
  expect((await poll(0)).signals).toEqual(signals.slice(1));

  // Without `reconnect` the state changes but the generation stays 1, so the connection that
  // stands remains valid.
  await host('state', { guest: anna.id, state: 'live' });
  const cursor = listOf(heard.signals)[0]?.seq;
  expect((await anna.says('guest-poll', { cursor })).body).toMatchObject({ state: 'live', generation: 1, signals: [] });
});

test('a new attempt to connect voids what was said in the last', async () => {
  const { host, poll, join } = await openRoom();
  const anna = await join('Anna');
  await anna.connect();
  await host('signal', { guest: anna.id, generation: 1, payload: offer });
  await anna.says('guest-signal', { generation: 1, payload: answer });
  // The generation goes from 1 to 2 while an offer and an answer of attempt 1 still lie unread.
  // Both must vanish, and a late candidate marked 1 gets a 409.
  await anna.connect();
  expect((await anna.says('guest-signal', { generation: 1, payload: candidate(1) })).status).toBe(409);
  expect((await poll()).signals).toEqual([]);
  expect((await anna.says('guest-poll', { cursor: 0 })).body).toMatchObject({ generation: 2, signals: [] });
});

test('only its host runs a room, and no guest reads another’s mail', async () => {
  const { as, browser, host, join } = await openRoom();
  const [anna, ben] = [await join('Anna'), await join('Ben')];
  await anna.connect();
  await host('signal', { guest: anna.id, generation: 1, payload: offer });
  // Ben's token decides whose mail he gets; the `guest` that he names has no effect.
  expect((await ben.says('guest-poll', { cursor: 0, guest: anna.id })).body.signals).toEqual([]);
  expect((await ben.says('guest-poll', { cursor: 0, token: 'guessed' })).status).toBe(403);
  expect((await ben.says('create')).status).toBe(401);

  const naomi = browser();
  await naomi.post('/api/accounts', { ...ruth, email: 'naomi@example.org' });
  // Holds what the five actions below read, so that a refusal comes from who is asking and not
  // from a missing field: 401 without an account, 403 with somebody else's.
  const fields = { cursor: 0, guest: anna.id, state: 'live', generation: 1, payload: offer };
  for (const action of ['poll', 'state', 'signal', 'rotate', 'close']) {
    expect((await ben.says(action, fields)).status).toBe(401);
    expect((await as(naomi)(action, fields)).status).toBe(403);
  }
});

test('the host’s next page takes the room up: the link that guests have stays good, and who was called is known', async () => {
  const { created, host, poll, join, as, browser } = await openRoom();
  const anna = await join('Anna');
  await anna.connect();
  expect((await host('resume')).body).toMatchObject({ id: created.id, invite: created.invite, reach: created.reach });
  // The generation of 1 outlasts the change of page, and tells the new one that Anna has been
  // called before.
  expect((await poll()).guests).toEqual([{ id: anna.id, name: 'Anna', generation: 1 }]);
  expect((await as(browser())('resume')).status).toBe(401);
});

test('a replaced or day-old link admits nobody; who is in stays in', async () => {
  const { clock, host, poll, knock, join } = await openRoom();
  const anna = await join('Anna');
  const { invite } = (await host('rotate')).body;
  expect((await knock('Ben')).status).toBe(403);
  expect((await anna.says('guest-poll', { cursor: 0 })).status).toBe(200);

  // One millisecond short of a day after the link was made, it still admits, in capitals too. The
  // next millisecond makes the day full, and the same link gets a 403.
  clock.now += 24 * 3_600_000 - 1;
  expect((await knock('Ben', String(invite).toUpperCase())).status).toBe(200);
  await poll();
  clock.now += 1;
  expect((await knock('Cleo', invite)).status).toBe(403);
  // Anna hasn't polled for a day and is off the list; Ben came a millisecond ago.
  expect((await poll()).guests).toMatchObject([{ name: 'Ben' }]);
  // The room outlasted a day without polls while its link was good. With the link expired, ten
  // minutes after the last poll are enough to end it.
  clock.now += 10 * 60_000;
  expect(await poll()).toMatchObject({ ended: true });
});

test('guests who leave, are sent away or fall silent are gone; the room ends only when it is closed', async () => {
  const { clock, host, poll, join } = await openRoom();
  // The fourth guest is kept in no variable, since nobody speaks for them again.
  const [anna, ben, cleo] = [await join('Anna'), await join('Ben'), await join('Cleo'), await join('Silent')];
  await ben.says('leave');
  await host('state', { guest: cleo.id, state: 'removed' });
  expect((await cleo.says('guest-poll', { cursor: 0 })).body.ended).toBe(true);
  expect((await host('state', { guest: ben.id, state: 'live' })).body).toEqual({
    ok: false,
    error: 'This guest has left.',
  });
  // Anna polls between the two steps, so she has been silent for 40 seconds at the end and the
  // fourth guest for 80. The limit must lie between the two.
  clock.now += 40_000;
  await anna.says('guest-poll', { cursor: 0 });
  clock.now += 40_000;
  expect((await poll()).guests).toMatchObject([{ name: 'Anna' }]);

  await host('close');
  expect(await poll()).toMatchObject({ error: 'This guest room has ended.', ended: true });
  // The room is already deleted, yet its guest gets `ended` in the answer and can tell the end
  // from a failure.
  expect((await anna.says('guest-poll', { cursor: 0 })).body.ended).toBe(true);
});

test('who comes back in the same browser is the same guest, unless they were sent away', async () => {
  const { browser, as, clock, created, host, poll } = await openRoom();
  const phone = browser();
  // Unlike the helper of `openRoom`, this one joins from the same `phone` each time, so the cookie
  // of the last guest goes along.
  async function join(name: string) {
    const { body } = await as(phone)('join', { invite: created.invite, name });
    return { id: asRecord(body.guest).id, says: as(phone, { token: body.token }) };
  }
  const anna = await join('Anna');
  await host('state', { guest: anna.id, state: 'preview', reconnect: true });
  await anna.says('leave');
  const back = await join('Anna Lee');
  expect(back.id).toBe(anna.id);
  expect((await poll()).guests).toMatchObject([{ id: anna.id, isBack: true }]);
  // Back in the waiting state, but with the generation of the earlier call: the next call then
  // gets 2, and nothing left from 1 can pass for it.
  expect((await back.says('guest-poll', { cursor: 0 })).body).toMatchObject({ state: 'waiting', generation: 1 });
  // Her page is still there: this is her brother, on another.
  expect((await join('Ben')).id).not.toBe(anna.id);
  const cleo = await join('Cleo');
  // Ten seconds without a word are enough for Cleo's page to count as gone, though not yet for
  // Cleo to be dropped.
  clock.now += 10_000;
  expect((await join('Cleo')).id).toBe(cleo.id);
  await host('state', { guest: cleo.id, state: 'removed' });
  expect((await join('Cleo')).id).not.toBe(cleo.id);
});

test('a computer whose clock is set ahead sends no guest away', async () => {
  // Taken before the spy is set: a mock that called `Date.now` itself would call itself without
  // end.
  const { now } = Date;
  const clock = vi.spyOn(Date, 'now');
  onTestFinished(() => clock.mockRestore());
  // No test clock is handed in, so the service measures time by its own. If it relied on
  // `Date.now`, the jump of an hour would look like an hour of silence.
  const { poll, join } = await openRoom({ now: undefined });
  const anna = await join('Anna');
  clock.mockImplementation(() => now() + 3_600_000);
  expect((await poll()).guests).toMatchObject([{ name: 'Anna' }]);
  expect((await anna.says('guest-poll', { cursor: 0 })).status).toBe(200);
});

test('many guests and signals come in pages, and one guest can’t fill the memory', async () => {
  const { poll, join, knock } = await openRoom();
  const anna = await join('Anna');
  for (let count = 0; count < 59; count += 1) await knock(`Guest ${count}`);
  await anna.connect();
  const send = (port: number) => anna.says('guest-signal', { generation: 1, payload: candidate(port) });
  // Ports 0 to 127 make 128 unread signals, which is all that fits; the next one gets a 429.
  for (let port = 0; port < 128; port += 1) await send(port);
  expect((await send(128)).status).toBe(429);

  const first = await poll();
  expect(first.moreSignals).toBe(true);
  const second = await poll(listOf(first.signals).at(-1)?.seq, first.next);
  // Somebody of the first page goes: nobody of the second is skipped for it.
  await anna.says('leave');
  expect((await poll(0, first.next)).guests).toEqual(second.guests);
  expect(second).toMatchObject({ next: null, moreSignals: false });
  const both = (member: string) => [...listOf(first[member]), ...listOf(second[member])];
  // Anna and the 59 others: each must turn up on one of the two pages.
  expect(new Set(both('guests').map(({ id }) => id)).size).toBe(60);
  expect(both('signals').map(({ payload }) => payload)).toEqual(
    Array.from({ length: 128 }, (_, port) => candidate(port)),
  );
});

// Each row reaches its own check first: state, payload and name are examined before the guest or
// the invitation is looked up, so those can be left out. `constructor` is a name that plain
// objects inherit; looked up in a `Map`, it finds nothing.
test.each([
  ['an unknown action', 'constructor', {}],
  ['a cursor below 0', 'poll', { cursor: -1 }],
  ['an invented page', 'poll', { cursor: 0, after: 'x' }],
  ['an unknown state', 'state', { state: 'famous' }],
  ['an offer of nothing', 'signal', { payload: { type: 'offer' } }],
  ['a huge candidate', 'signal', { payload: { type: 'ice', candidate: { candidate: 'x'.repeat(3000) } } }],
  ['a candidate with depths', 'signal', { payload: { type: 'ice', candidate: { candidate: [[]] } } }],
  ['a guest without a name', 'join', { name: ' ' }],
])('%s is refused', async (_, action, fields) => {
  const { host } = await openRoom();
  expect((await host(action, fields)).status).toBe(400);
});

test('an invitation’s page passes its address on to nobody', async () => {
  const { browser, created } = await openRoom();
  // The address holds the room and its invitation, and a browser would otherwise name it to sites
  // that the page links to or loads from.
  const page = await browser().fetch(`/guest?join=${created.id}.${created.invite}`);
  expect(await page.text()).toContain('<title>Guest');
  expect(page.headers.get('Referrer-Policy')).toBe('no-referrer');
});
