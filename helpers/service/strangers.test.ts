/*
 * Sends a listening service more than it should take on, from this computer and from made-up
 * device addresses, and checks who is turned away and who still gets through. `open` starts a
 * fresh service and adds `signedIn`, which gives a browser with an account of its own; `holdings`
 * and `shareControl` then create the things that the service keeps for such a browser. Results are
 * read from status codes, where 429 means that a limit was reached. The limits stand here as plain
 * numbers, so changing one in the service means changing the counts here as well.
 */
import { randomUUID } from 'node:crypto';
import { once } from 'node:events';
import { createServer, get } from 'node:http';
import { type AddressInfo, connect } from 'node:net';
import { expect, onTestFinished, test } from 'vitest';
import { asRecord } from '../../app/shared/record.ts';
import { limitPatience } from './patience.ts';
import { openService, type TestBrowser } from './testing/service.ts';

/**
 * A function and not a constant, because one service gets many accounts in a test and each needs
 * an address of its own.
 */
const newAccount = () => ({ action: 'create', email: `${randomUUID()}@example.org`, password: 'Sunday-2026' });

async function open() {
  const service = await openService();
  // Without `device` the browser counts as this computer. The cookies of the sign-up stay in the
  // browser, so its later requests come from that account.
  async function signedIn(device?: string) {
    const browser = service.browser(device);
    await browser.post('/api/accounts', newAccount());
    return browser;
  }
  return { ...service, signedIn };
}

/** Each makes the service hold something, and gives the way to ask whether it still does. */
const holdings: Record<string, (browser: TestBrowser) => Promise<() => Promise<boolean>>> = {
  async 'Program for receivers'(browser) {
    // A new id for each call, so that asking again adds a relay and doesn't update the last one.
    const relayId = randomUUID();
    await browser.post('/api/output-relay', { relayId, code: '123456', state: { output: {} } });
    return async () => (await browser.get(`/api/output-relay?relay=${relayId}&code=123456`)).status === 200;
  },
  async 'a guest room'(browser) {
    const room = (await browser.post('/api/guest-room', { action: 'create' })).body.id;
    return async () => (await browser.post('/api/guest-room', { action: 'poll', room, cursor: 0 })).status === 200;
  },
  async 'a remote session'(browser) {
    const { ask } = await shareControl(browser);
    return async () => (await ask('phone-poll')).body.connected === true;
  },
};

/** One browser plays the computer and its phone. */
async function shareControl(browser: TestBrowser) {
  const post = (fields: object) => browser.post('/api/remote-control', fields);
  // The id is renamed to `session`; whatever else the answer holds is kept as `tokens` and goes
  // along with the later requests.
  const { id: session, ...tokens } = (await post({ action: 'create' })).body;
  const phone = (await post({ action: 'join', session, ...tokens, name: 'Noah' })).body;
  // Sends what the computer and the phone were given together, so one function can speak for
  // either. `fields` comes last and wins over the rest.
  const ask = (action: string, fields = {}) => post({ action, session, ...tokens, ...phone, ...fields });
  await ask('approve', { scopes: ['queues'] });
  // The state says that uploads are enabled, so a refused upload can't be put down to the console
  // having them switched off.
  await ask('host-poll', { state: { queues: { name: 'Live', items: [], uploadsEnabled: true } } });
  return { ask };
}

test.each(Object.entries(holdings))('who asks for %s again and again loses only their own', async (_, hold) => {
  const { signedIn } = await open();
  const [booth, laptop, stranger] = [await signedIn(), await signedIn('10.0.0.2'), await signedIn('10.0.0.66')];
  const held = [await hold(booth), await hold(laptop)];
  // One after the other, since the expected list below relies on `held` being in the order of
  // creation.
  for (let count = 0; count < 9; count += 1) held.push(await hold(stranger));
  const kept = await Promise.all(held.map((isKept) => isKept()));
  // Places 0 and 1 are the booth's and the laptop's. The stranger's nine fill places 2 to 10: the
  // two oldest are gone and seven are left, which makes eight for other devices with the laptop's
  // one.
  expect(kept).toEqual([true, true, false, false, ...Array(7).fill(true)]);
});

test('many devices fill the places of other devices, never this computer’s', async () => {
  const { signedIn } = await open();
  const create = async (device?: string) =>
    (await (await signedIn(device)).post('/api/guest-room', { action: 'create' })).status;
  const first = await Promise.all(Array.from({ length: 8 }, (_, at) => create(`10.0.0.${at}`)));
  expect(first).toEqual(Array(8).fill(200));
  // The ninth device is refused first, which proves the places full at the moment this computer
  // still gets its room.
  expect([await create('10.0.0.66'), await create()]).toEqual([429, 200]);
});

test('a console on another device can’t have the service hold files', async () => {
  const { ask } = await shareControl(await (await open()).signedIn('10.0.0.66'));
  const file = { id: randomUUID(), name: 'a.png', contentType: 'image/png', size: 100, target: 'layer' };
  // The text is compared, not just a status, because it tells this refusal from one for a missing
  // scope or a malformed file.
  expect((await ask('media-begin', { file })).body.error).toBe('The computer takes no uploads now');
});

test('another device makes ten accounts, and then waits', async () => {
  const stranger = (await open()).browser('10.0.0.66');
  const answers = await Promise.all(Array.from({ length: 11 }, () => stranger.post('/api/accounts', newAccount())));
  // The eleven run at once, so which one is refused is open; sorting puts the 429 last.
  expect(answers.map(({ status }) => status).sort()).toEqual([...Array(10).fill(200), 429]);
});

test('a password isn’t guessed from many addresses, and its owner signs in on this computer meanwhile', async () => {
  const { browser } = await openService();
  const account = newAccount();
  await browser().post('/api/accounts', account);
  // `action` follows the spread so that it replaces the account's 'create'.
  const signIn = { ...account, action: 'signin' };
  // `at` is the index that `Array.from` passes, so each guess comes from an address of its own and
  // a count kept per address would stay at one.
  const guess = async (_: unknown, at: number) =>
    (await browser(`10.0.0.${at}`).post('/api/accounts', { ...signIn, password: 'Monday-2026' })).status;
  const answers = await Promise.all(Array.from({ length: 12 }, guess));
  // Twelve wrong passwords: ten are checked and answered 401, two are no longer checked.
  expect(answers.sort()).toEqual([...Array(10).fill(401), 429, 429]);
  expect((await browser().post('/api/accounts', signIn)).status).toBe(200);
  // Each guess is made slow on purpose.
}, 60_000);

test('requests that are begun and never ended are let go, but an upload may take hours', async () => {
  // Answers once the body has ended. `resume` discards the body, as 'end' doesn't come while
  // nobody reads.
  const server = createServer((request, response) => request.on('end', () => response.end()).resume());
  limitPatience(server, 500);
  await once(server.listen(0, '127.0.0.1'), 'listening');
  // The upload is still open at the end, and `close` alone would wait for it, so the connections
  // are cut first.
  onTestFinished(() => {
    server.closeAllConnections();
    server.close();
  });
  const begin = async (path: string) => {
    // A connection cut by the server can raise 'error', which would throw if nobody listened.
    const socket = connect((server.address() as AddressInfo).port, '127.0.0.1').on('error', () => {});
    await once(socket, 'connect');
    // Nine bytes are promised and four are sent, so the request stays unfinished.
    socket.write(`POST ${path} HTTP/1.1\r\nHost: 127.0.0.1\r\nContent-Length: 9\r\n\r\nhalf`);
    return socket;
  };
  const upload = await begin('/api/user-assets');
  const others = await Promise.all(Array.from({ length: 300 }, () => begin('/api/output-relay')));
  const standing = () => others.filter(({ closed }) => !closed).length;
  // Two steps: first the 300 connections must fall below 256, then all of them must go.
  await expect.poll(standing).toBeLessThan(256);
  await expect.poll(standing).toBe(0);
  // The upload was begun before the others and has outlived them, so its path made the difference
  // and not its age.
  expect(upload.closed).toBe(false);
});

test('large bodies that never end hold up only the device that sends them', async () => {
  const { browser, signedIn } = await open();
  const sender = await signedIn('10.0.0.66');
  // Nothing is ever written to the stream, so both halves of the `tee` below are bodies that
  // neither deliver nor end.
  const { readable, writable } = new TransformStream();
  const large = { method: 'POST', headers: { 'content-length': String(32 * 2 ** 20) }, duplex: 'half' };
  const hanging = readable.tee().map((body) => sender.fetch('/api/output-relay', { ...large, body }));
  // A `Request` built by hand carries no length of its own, so the two bytes of `{}` are declared
  // here. An answer of 400 is the good case: the request was taken up and only its content
  // refused.
  const ask = async (device: string) =>
    (await browser(device).post('/api/guest-room', {}, { 'content-length': '2' })).status;
  expect([await ask('10.0.0.66'), await ask('10.0.0.2')]).toEqual([429, 400]);
  // Aborting fails both bodies. Both answers must be in before the device asks again, or its
  // places might still be taken.
  await writable.abort();
  await Promise.all(hanging);
  expect(await ask('10.0.0.66')).toBe(400);
});

test('many addresses of one device hold no more, and many devices only so much together', async () => {
  const { browser } = await open();
  const headers = { 'transfer-encoding': 'chunked' };
  const bodies: WritableStream[] = [];
  const hanging: Promise<Response>[] = [];
  // Begins one request per address whose body has no declared length and doesn't end until its
  // stream in `bodies` is closed.
  const hold = (...devices: readonly string[]) => {
    for (const device of devices) {
      const { readable, writable } = new TransformStream();
      bodies.push(writable);
      const half = { method: 'POST', headers, duplex: 'half', body: readable };
      hanging.push(browser(device).fetch('/api/accounts', half));
    }
  };
  const ask = async (device?: string, length = 0) => {
    const fields = { action: 'x'.repeat(length) };
    // The text is plain ASCII, so its length in characters is also its length in bytes: 13 for an
    // empty action, 100,013 for the large one.
    const size = String(JSON.stringify(fields).length);
    return (await browser(device).post('/api/guest-room', fields, { 'content-length': size })).status;
  };
  hold('fd00:9:1:2::1', 'fd00:9:1:2:a:b:c:d');
  // The first three addresses share their first four groups, fd00:9:1:2, and count as one device,
  // so the third is refused. The last differs in the fourth group and gets through.
  expect([await ask('fd00:9:1:2::3'), await ask('fd00:9:1:3::1')]).toEqual([429, 400]);
  // Six more make eight open bodies in all. Now a device that holds nothing itself is refused a
  // large body, while this computer isn't.
  hold('10.0.0.1', '10.0.0.2', '10.0.0.3', '10.0.0.4', '10.0.0.5', '10.0.0.6');
  expect([await ask('10.0.0.7', 100_000), await ask(undefined, 100_000)]).toEqual([429, 400]);
  // A phone's commands still come through.
  expect(await ask('10.0.0.7')).toBe(400);
  // Closing the streams ends the requests, and once they are answered the same large body gets
  // through.
  await Promise.all(bodies.map((body) => body.close()));
  await Promise.all(hanging);
  expect(await ask('10.0.0.7', 100_000)).toBe(400);
});

test('a guest room holds only so many guests, and so much of what they are told', async () => {
  const { signedIn, clock } = await open();
  const browser = await signedIn('10.0.0.66');
  const { id: room, invite } = (await browser.post('/api/guest-room', { action: 'create' })).body;
  const ask = (action: string, fields = {}) => browser.post('/api/guest-room', { action, room, ...fields });
  const join = () => ask('join', { invite, name: 'Nobody' });

  // 256 guests with a payload of 65,536 characters each come to 16 Mi characters waiting in the
  // room, and the next signal is refused.
  const payload = { type: 'offer', sdp: 'v'.repeat(65_536) };
  for (let count = 0; count < 500; count += 1) {
    const guest = asRecord((await join()).body.guest).id;
    // Guests 257 to 499 join without a signal, just to fill the room to its 500.
    if (count > 256) continue;
    await ask('state', { guest, state: 'preview' });
    expect((await ask('signal', { guest, generation: 0, payload })).status).toBe(count < 256 ? 200 : 429);
  }
  expect((await join()).status).toBe(429);
  // The clock has stood still so far, so nobody's place ran out during the loop. After 61 seconds
  // there is room again.
  clock.now += 61_000;
  expect((await join()).status).toBe(200);
});

test.each([
  ['rebound.example', 421],
  ['localhost.rebound.example', 421],
  ['localhost', 200],
  ['[::1]', 200],
  ['corvellan.internal', 200],
  ['corvellan.internal:19300', 421],
])('under the name %s the service answers %i', async (name, status) => {
  const port = (await openService()).port();
  const [answer] = await once(
    get({ host: '127.0.0.1', port, path: '/api/settings', headers: { host: name } }),
    'response',
  );
  // `resume` throws the body away, which would otherwise stay unread on the connection.
  expect(answer.resume().statusCode).toBe(status);
});

test('this computer takes its receivers back from a stranger who came first', async () => {
  const { signedIn } = await open();
  const [stranger, operator] = [await signedIn('10.0.0.66'), await signedIn()];
  const message = { relayId: 'known', code: '123456', state: { output: {} } };
  const statuses = [];
  // In sequence, because the order is what is tested: the operator takes over the stranger's relay
  // with the same id and code, and then that code no longer helps the stranger.
  for (const sender of [stranger, operator, stranger])
    statuses.push((await sender.post('/api/output-relay', message)).status);
  expect(statuses).toEqual([200, 200, 401]);
});

test('a body from nobody is refused unread, and one nested without end is a bad request', async () => {
  const { browser, signedIn } = await open();
  // This body never gives a byte nor ends, so an answer can come only if the service doesn't wait
  // for it.
  const endless = { method: 'POST', body: new ReadableStream(), duplex: 'half' };
  expect((await browser('10.0.0.66').fetch('/api/output-relay', endless)).status).toBe(401);
  // Well-formed JSON with all the fields of a relay message, so the 20,000 nested arrays are all
  // that is wrong with it. It goes through `fetch`, since `post` would encode the text a second
  // time.
  const body = `{"relayId":"a","code":"123456","state":{"output":{"a":${'['.repeat(20_000)}${']'.repeat(20_000)}}}}`;
  expect((await (await signedIn()).fetch('/api/output-relay', { method: 'POST', body })).status).toBe(400);
});

test('an address with a control character is none', async () => {
  const account = newAccount();
  const { status } = await (await open()).browser().post('/api/accounts', { ...account, email: `${account.email}\0x` });
  expect(status).toBe(400);
});

test('receivers that never read their answer hold no copies of it', async () => {
  const { port, signedIn } = await open();
  const state = { output: { words: 'a'.repeat(24 * 2 ** 20) } };
  await (await signedIn()).post('/api/output-relay', { relayId: 'large', code: '123456', state });
  // The service runs in the test's own process, so its buffers show up here. Measured after the
  // state is stored, to leave that out.
  const before = process.memoryUsage().arrayBuffers;
  const receivers = Array.from({ length: 12 }, async () => {
    const socket = connect(port(), '127.0.0.1');
    socket.write('GET /api/output-relay?relay=large&code=123456 HTTP/1.1\r\nHost: 127.0.0.1\r\n\r\n');
    // 'readable' tells that the answer has begun to arrive. Nothing is read, so the rest of it has
    // to wait.
    await once(socket, 'readable');
    return socket;
  });
  const sockets = await Promise.all(receivers);
  // Taken while the twelve connections still stand. A copy of 24 MiB for each would come to 288
  // MiB, well over the 100 allowed.
  const held = process.memoryUsage().arrayBuffers - before;
  for (const socket of sockets) socket.destroy();
  expect(held).toBeLessThan(100 * 2 ** 20);
});
