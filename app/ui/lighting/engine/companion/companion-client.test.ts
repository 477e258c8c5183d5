import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest';
import { SEAL_HEADER } from '../../../../shared/helper-door.ts';
import type { LightingEngineCommand } from '../../../../shared/lighting/protocol.ts';
import { REFUSAL_HEADER, type RefusalCode } from '../../../../shared/refusal.ts';
import { parseCompanionPairing } from '../../model/pairing.ts';
import { CompanionArmController } from './arm-controller.ts';
import { CompanionClient } from './companion-client.ts';
import { discoverCompanion } from './discovery.ts';

const pairing = { url: 'http://127.0.0.1:20000', token: 'a'.repeat(64) };
const status = { version: 1, armed: false, interfaces: [], routes: [], artnetNodes: [] };

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** A status code with its text, and what the companion calls it, or no answer at all. */
type Mishap = readonly [code: number, text: string, refusal?: RefusalCode] | 'lost';

/** A client whose first requests meet these mishaps, which the real companion can't be made to have. */
function clientWith(...mishaps: Mishap[]) {
  const sent: unknown[] = [];
  const failures: string[] = [];
  const heard: unknown[] = [];
  vi.stubGlobal('fetch', async (url: string, { body }: { body?: string }) => {
    const path = url.replace(pairing.url, '');
    sent.push(path === '/command' ? JSON.parse(body ?? '') : path);
    const mishap = mishaps.shift();
    if (mishap === 'lost') throw new TypeError('Failed');
    const [code, text, refusal] = mishap ?? [200, JSON.stringify(status)];
    return new Response(text, { status: code, headers: refusal ? { [REFUSAL_HEADER]: refusal } : {} });
  });
  const client = new CompanionClient(
    pairing,
    (one) => heard.push(one),
    (text) => failures.push(text),
  );
  const post = (...commands: LightingEngineCommand[]) => {
    for (const command of commands) client.postMessage(command);
    return vi.advanceTimersByTimeAsync(5000);
  };
  return { client, post, sent, failures, heard, mishaps };
}

const master = (value: number) => ({ type: 'master', value }) as const;
const group = (name: string, value: number) => ({ type: 'group-master', group: name, value }) as const;
const go = { type: 'cue', listId: 'list', operation: 'go' } as const;
const busy: Mishap = [429, 'Busy'];

describe('the client', () => {
  test('sends a fader’s newest value in the place of its waiting one, but never past a GO', async () => {
    const { post, sent, client } = clientWith();
    await post(master(0.1), group('A', 0.1), group('B', 0.2), group('A', 0.3), go, go, group('A', 0.4));
    expect(sent).toEqual([master(0.1), group('A', 0.3), group('B', 0.2), go, go, group('A', 0.4)]);
    expect(client.commandsPending).toBe(false);
  });

  test.each<[string, LightingEngineCommand, Mishap[], number, string?]>([
    ['busy four times', go, Array(4).fill(busy), 5],
    ['busy five times', go, Array(5).fill(busy), 5, 'Busy'],
    ['refused without a word', go, [[409, '']], 1, 'Companion request failed'],
    ['a fader that is lost twice', master(1), ['lost', 'lost'], 3],
    ['refused for now, by a companion that sends only words', go, [[409, 'Another change is pending']], 2],
    ['refused for now, in other words', go, [[409, 'One moment', 'change-pending']], 2],
    ['a GO that may have arrived', go, ['lost'], 1, 'not responding'],
  ])('%s', async (_, command, mishaps, sends, failure) => {
    const { post, sent, failures } = clientWith(...mishaps);
    await post(command);
    expect(sent).toEqual([...Array(sends).fill(command), ...(failure ? ['/disconnect'] : [])]);
    expect(failures).toEqual(failure ? [expect.stringContaining(failure)] : []);
  });

  test('closes rather than fall behind', async () => {
    const { post, sent, failures, client } = clientWith();
    await post(...Array(66).fill(go));
    await expect(client.request('/arm', {})).rejects.toThrow('Companion disconnected');
    expect([sent, failures]).toEqual([[go, '/disconnect'], ['Companion command queue full']]);
  });

  test('without a worker it polls, rides out two failed reads, and ends at the third', async () => {
    const { client, heard, failures, mishaps } = clientWith();
    await client.connect();
    await vi.advanceTimersByTimeAsync(0);
    mishaps.push([503, ''], 'lost');
    await vi.advanceTimersByTimeAsync(700);
    expect([heard.length, failures]).toEqual([3, []]);
    mishaps.push('lost', 'lost', 'lost');
    await vi.advanceTimersByTimeAsync(5000);
    expect(heard).toHaveLength(3);
    expect(failures).toEqual([expect.stringContaining('not responding')]);
  });
});

describe('arming', () => {
  const early: Mishap = [400, 'Waiting for fresh engine frames'];

  async function tickWith(...mishaps: Mishap[]) {
    const { client, sent } = clientWith(...mishaps);
    const reports: string[] = [];
    const arming = new CompanionArmController(client, (why) => reports.push(why));
    for (let now = 0; now < 5000; now += 400) {
      arming.setWanted(true);
      arming.tick(true, false, now);
      await arming.settled();
    }
    return { arming, sent, reports };
  }

  test.each<[Mishap[], string[], string?]>([
    [
      [early, [400, 'Not yet', 'frames-awaited']],
      ['/arm', '/arm', '/arm'],
    ],
    [['lost'], ['/arm', '/arm']],
    [
      [early, early, early],
      ['/arm', '/arm', '/arm', '/disarm'],
      'could not turn on: Waiting for fresh engine frames. Use',
    ],
    [[[403, 'No']], ['/arm', '/disarm'], 'could not turn on: No. Use'],
  ])('after %j', async (mishaps, requests, report) => {
    const { sent, reports } = await tickWith(...mishaps);
    expect([sent, reports]).toEqual([requests, report ? [expect.stringContaining(report)] : []]);
  });

  test('Output Off and On lifts a block; an Off right behind a tick wins', async () => {
    const { arming, sent } = await tickWith([403, 'No']);
    for (const staysOn of [false, true]) {
      arming.setWanted(false);
      arming.setWanted(true);
      await arming.settled();
      sent.length = 0;
      arming.tick(true, false, 9000);
      arming.setWanted(staysOn);
      await arming.settled();
      expect(sent).toEqual([staysOn ? '/arm' : '/disarm']);
    }
  });
});

describe('finding', () => {
  test.each([
    [{ url: 'http://127.0.0.1:80' }, 'Invalid companion port'],
    [{ url: 'http://127.0.0.1:20000@example.org' }, 'Invalid local companion pairing file'],
    [{ token: 'a'.repeat(63) }, 'Invalid local companion pairing file'],
    [{ more: ' '.repeat(4096) }, 'Invalid pairing file size'],
  ])('%#: a pairing file is refused', (change, message) => {
    expect(() => parseCompanionPairing(JSON.stringify({ version: 1, ...pairing, ...change }))).toThrow(message);
  });

  test('takes a token only from this copy’s own companion', async () => {
    const own = { url: 'http://127.0.0.1:30000', token: 'b'.repeat(64), seal: 'seal' };
    const door = { address: own.url, key: own.token, seal: own.seal };
    const answering =
      (url = own.url, seal = own.seal) =>
      async () =>
        Response.json({ version: 1, token: own.token, url }, { headers: { [SEAL_HEADER]: seal } });
    expect(await discoverCompanion(pairing, door, answering())).toEqual(own);
    expect(await discoverCompanion(pairing, door, answering(pairing.url))).toEqual(pairing);
    expect(await discoverCompanion(pairing, door, answering(own.url, 'a stranger’s'))).toEqual(pairing);
    await expect(discoverCompanion(undefined, undefined, answering())).rejects.toThrow('No lighting companion found.');
  });
});
