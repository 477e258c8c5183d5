/*
 * Drives the whole service from made-up addresses and checks what each may reach as the Remote,
 * guest rooms and settings come and go. Two probes work together: statusAt makes a real https
 * request to the listener's port and tells whether it is open at all, while given sends each
 * request in asks from one browser and names those that were answered. Most tests change one need,
 * by an action or by moving the clock, and compare these lists before and after. The last one
 * checks the choice of the address for links by itself.
 */
import { X509Certificate } from 'node:crypto';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { get } from 'node:https';
import type { NetworkInterfaceInfo } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { prepareCertificate } from '../../../app/keeper/certificate.ts';
import type { NetworkReach } from '../../../app/shared/network-reach.ts';
import { openRemote, ruth } from '../testing/remote.ts';
import { closedReach, openService, type TestBrowser } from '../testing/service.ts';
import { addressInBuilding } from './addresses.ts';

/**
 * The first lies in a private range and counts as a device in the building; the second doesn't, so
 * it stands for somebody calling from outside.
 */
const [PHONE, CALLER] = ['192.168.1.7', '203.0.113.9'];

/** What the listener itself answers. Whatever the link names, it is asked on this computer. */
const statusAt = ({ origin }: NetworkReach, path: string, headers = {}) =>
  new Promise((resolve) =>
    get(
      { host: '127.0.0.1', port: new URL(origin).port, path, headers, rejectUnauthorized: false, agent: false },
      (answer) => resolve(answer.resume().statusCode),
    ).on('error', () => resolve('closed')),
  );

/**
 * Starts from closedReach, so a test names only the settings it is about. The answer to host-poll
 * gives the origin, whose port statusAt needs.
 */
async function open(reach = {}) {
  const remote = await openRemote({ reach: { ...closedReach, ...reach } });
  mkdirSync(join(remote.ui, 'assets'));
  // The files form a chain for pageFiles: remote.html names remote-1.js, which names kit-1.js, so
  // both belong to the phone page. Nothing names console-1.js, so it must stay out of a phone's
  // reach although it lies in the same folder.
  for (const [name, source] of Object.entries({
    'remote.html': '<script src="/assets/remote-1.js">',
    'assets/remote-1.js': 'import"./kit-1.js"',
    'assets/kit-1.js': '',
    'assets/console-1.js': '',
  })) {
    writeFileSync(join(remote.ui, name), source);
  }
  // Hands back the body alone, so a refused action shows only by the fields it lacks.
  const room = (fields: object) => remote.computer.post('/api/guest-room', fields).then(({ body }) => body);
  return { ...remote, room, reach: (await remote.host('host-poll')).body.reach as NetworkReach };
}

/**
 * One request for each thing the service offers. Bodies are left incomplete on purpose of the
 * check: a refusal such as 400 or 401 still proves that the route was reached, and only 404 counts
 * as withheld.
 */
const asks = {
  console: (browser) => browser.fetch('/'),
  'console files': (browser) => browser.fetch('/assets/console-1.js'),
  settings: (browser) => browser.fetch('/api/settings'),
  accounts: (browser) => browser.post('/api/accounts', { action: 'signin' }),
  'phone page': (browser) => browser.fetch('/remote'),
  'phone files': (browser) => browser.fetch('/assets/kit-1.js'),
  'phone actions': (browser) => browser.post('/api/remote-control', { action: 'phone-poll' }),
  'host actions': (browser) => browser.post('/api/remote-control', { action: 'create' }),
  'guest page': (browser) => browser.fetch('/guest'),
  'guest actions': async (browser) => {
    // No room or invite is sent, so the route may say that the room has ended. That is an answer
    // from the guests' route, and 410 keeps given from taking it for a withheld one, whatever the
    // status was.
    const { status, body } = await browser.post('/api/guest-room', { action: 'join' });
    return { status: body.ended ? 410 : status };
  },
  'new rooms': (browser) => browser.post('/api/guest-room', { action: 'create' }),
} satisfies Record<string, (browser: TestBrowser) => Promise<{ status: number }>>;

/**
 * The requests run together, but Promise.all keeps their order, so the place in answers matches
 * the place in the keys. The names come back in the order of asks, which the expected lists must
 * follow.
 */
async function given(browser: TestBrowser): Promise<readonly string[]> {
  const answers = await Promise.all(Object.values(asks).map((ask) => ask(browser)));
  return Object.keys(asks).filter((_, place) => answers[place]?.status !== 404);
}

/**
 * Written in the order of asks, phones before guests, so that the two lists can be joined and
 * compared with toEqual. Host actions and new rooms are in neither: they belong to the console.
 */
const [ofPhones, ofGuests] = [
  ['phone page', 'phone files', 'phone actions'],
  ['guest page', 'guest actions'],
];

test('the listener is open while the Remote or a room needs it, and gives only what is theirs', async () => {
  const { browser, host, room, reach } = await open();
  expect([await statusAt(reach, '/remote'), await statusAt(reach, '/')]).toEqual([200, 404]);
  // The same moment seen from both sides: the Remote alone opens nothing to a caller.
  expect([await given(browser(PHONE)), await given(browser(CALLER))]).toEqual([ofPhones, []]);

  const { id, reach: forGuests } = await room({ action: 'create' });
  // With no guest address of its own, Network.reach falls back to the building's origin, so both
  // links are the same.
  expect(forGuests).toEqual(reach);
  // An IPv4 address written in IPv6 form, as a socket that serves both families reports it. It
  // must count as the same phone.
  expect(await given(browser(`::ffff:${PHONE}`))).toEqual([...ofPhones, ...ofGuests]);
  expect(await given(browser(CALLER))).toEqual(ofGuests);

  // Only one of two needs ends here. The listener has to stay open for the room, while the phone
  // loses the Remote's share.
  await host('close');
  expect([await given(browser(PHONE)), await statusAt(reach, '/guest')]).toEqual([ofGuests, 200]);
  await room({ action: 'close', room: id });
  // With the last need gone the port itself must refuse. statusAt opens a new connection each
  // time, so an older one can't hide this.
  expect(await statusAt(reach, '/guest')).toBe('closed');
});

test('the guests of a room that has ended can still learn of it, for a while', async () => {
  const { browser, room, clock } = await open();
  const { id, invite } = await room({ action: 'create' });
  const ask = async (fields: object) => (await browser(CALLER).post('/api/guest-room', { room: id, ...fields })).body;
  const { token } = await ask({ action: 'join', invite, name: 'Anna' });
  await room({ action: 'close', room: id });
  // The room was closed just before, yet the guest's poll still has to get through to hear that it
  // has ended.
  expect(await ask({ action: 'guest-poll', token, cursor: 0 })).toMatchObject({ ended: true });
  // Moves the service's clock only; nothing waits. After 31 seconds the time of grace is over and
  // callers get nothing again.
  clock.now += 31_000;
  expect(await given(browser(CALLER))).toEqual([]);
});

test('a session whose console has gone keeps nothing open, and its return opens it again', async () => {
  const { browser, host, clock } = await open();
  // Eleven minutes without a poll are enough for the console to count as gone, though nobody
  // closed the session.
  clock.now += 11 * 60_000;
  expect(await given(browser(PHONE))).toEqual([]);
  await host('host-poll');
  expect(await given(browser(PHONE))).toEqual(ofPhones);
});

test('by the setting the building gets everything, callers only the guests’ share; links and certificate follow it', async () => {
  const { browser, host, room, reach, data } = await open({
    networkAddress: 'http://192.168.1.20:19300',
    guestAddress: 'church.example:8443',
  });
  expect(reach).toMatchObject({ isOffline: false, isSelfSigned: true });
  // The name comes from the setting but the port from the listener, so the 19300 of the setting
  // isn't expected here.
  expect(reach.origin).toContain('https://192.168.1.20:');
  // Guests get the outside address with its own port, because that is where they must knock,
  // whatever port the listener has.
  expect((await room({ action: 'create' })).reach).toMatchObject({ origin: 'https://church.example:8443' });
  // Names in a certificate carry no port. Both must be there, since phones and guests come to the
  // same listener under different names.
  const { subjectAltName } = new X509Certificate(readFileSync(join(data, 'tls', 'cert.pem')));
  expect(subjectAltName).toBe('IP Address:192.168.1.20, DNS:church.example');
  expect(await statusAt(reach, '/guest', { host: 'church.example:8443' })).toBe(200);
  // Ending the Remote changes nothing for the building: a network address alone keeps the listener
  // open and everything offered.
  await host('close');
  expect(await given(browser(PHONE))).toEqual(Object.keys(asks));
  expect([await given(browser(CALLER)), await given(browser(CALLER, 'http'))]).toEqual([ofGuests, ofGuests]);
});

test('over plain http another device shows an output, and sends no password', async () => {
  const { browser } = await openService();
  const receiver = browser(PHONE, 'http');
  expect((await receiver.fetch('/?output=program')).status).toBe(200);
  for (const path of ['/', '/admin']) {
    // The port is chosen at run time, so the pattern leaves it open and holds only the scheme, the
    // host and the unchanged path.
    expect((await receiver.fetch(path)).headers.get('Location')).toMatch(new RegExp(`^https://127.0.0.1:\\d+${path}$`));
  }
  // %61 is an encoded "a", so the second path names the same route as the first. The refusal must
  // hold for both spellings.
  for (const path of ['/api/accounts', '/api/%61ccounts', '/api/admin-auth']) {
    expect((await receiver.post(path, ruth)).status).toBe(403);
  }
  // The same body passes without plain http, which shows that the refusals above were about the
  // transport and not the fields.
  expect((await browser(PHONE).post('/api/accounts', ruth)).status).toBe(200);
});

test('an owner’s certificate brings no warning; one that can’t be read is told, and a port in use where callers need it', async () => {
  const { folder, port } = await openService();
  await prepareCertificate(folder, ['church.example']);
  const own = { httpsCertificate: join(folder, 'cert.pem'), httpsKey: join(folder, 'key.pem') };
  const { reach } = await open(own);
  expect([reach.isSelfSigned, reach.problem, await statusAt(reach, '/remote')]).toEqual([false, undefined, 200]);
  // The certificate is given in place of the key, so the files exist but don't fit; the problem
  // must name the setting to look at.
  expect((await open({ ...own, httpsKey: own.httpsCertificate })).reach.problem).toContain('CORVELLAN_HTTPS_KEY');
  // The first service holds this port. With links only for the building another port will do, so
  // nothing is reported and the listener answers.
  const { reach: beside } = await open({ httpsPort: port() });
  expect([beside.problem, await statusAt(beside, '/remote')]).toEqual([undefined, 200]);
  // A guest address has a fixed port outside that leads to this one, so moving to another would
  // break the guests' links. Here the problem must be told.
  const forwarded = await open({ httpsPort: port(), guestAddress: 'church.example:8443' });
  expect(forwarded.reach.problem).toContain(`Port ${port()} can’t be opened`);
});

// Being private isn't enough: docker0 and wg0 are passed over. A 169.254 address, which a device
// gives itself, is taken only when nothing better is there, and a public one not at all. Where the
// result is undefined, Network names 127.0.0.1.
test.each([
  [{ docker0: '172.17.0.1', eth0: '169.254.3.4', wlan0: '192.168.1.20' }, '192.168.1.20'],
  [{ lo: '127.0.0.1', eth0: '169.254.3.4' }, '169.254.3.4'],
  [{ lo: '127.0.0.1', eth0: '203.0.113.9', wg0: '10.8.0.2' }, undefined],
])('of %o, links name %s', (addresses, chosen) => {
  const interfaces = Object.entries(addresses).map(([name, address]) => [name, [{ address } as NetworkInterfaceInfo]]);
  expect(addressInBuilding(Object.fromEntries(interfaces))).toBe(chosen);
});
