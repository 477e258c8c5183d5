/*
 * Runs a `Caller` against the real service, with faked devices and a connection that can be cut.
 * `invite` opens a room as its host and returns the caller along with the means to disturb it. The
 * tests join, interfere, and then compare the standing in `sight` with the devices still on.
 * Standings that only a later poll brings are awaited through `stands`.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { openService } from '../../../../../helpers/service/testing/service.ts';
import { Caller } from './caller.ts';
import { type GuestRoom, guestRoomRequest } from './guest-room.ts';

type Device = 'audio' | 'video';

/** A guest with these devices, invited to a room of the real service. */
async function invite(allowed: readonly Device[] = ['audio', 'video']) {
  const service = await openService();
  const [booth, phone] = [service.browser(), service.browser('10.0.0.2')];
  await booth.post('/api/accounts', {
    action: 'create',
    name: 'Ruth',
    email: 'ruth@church.test',
    password: 'Hymns-1779',
  });
  const ask = <Reply>(message: { action: string }) =>
    guestRoomRequest<Reply>((path, request) => booth.fetch(String(path), request), message);
  const room = await ask<GuestRoom>({ action: 'create' });
  const host = (action: string, fields = {}) =>
    ask<{ guests: { id: string }[] }>({ action, ...{ room: room.id, cursor: 0, ...fields } });

  // Holds the kinds whose track is running: handing out a track adds its kind, and stopping it
  // removes it. An empty set means that everything was switched off.
  const on = new Set<Device>();
  const getUserMedia = async (wish: MediaStreamConstraints = {}) => {
    const kinds = (['audio', 'video'] as const).filter((kind) => wish[kind]);
    // One denied kind fails the whole wish. With only audio allowed, the caller's first request
    // for both fails and its second, for sound alone, succeeds.
    if (!kinds.every((kind) => allowed.includes(kind))) throw new DOMException('Denied', 'NotAllowedError');
    // `add` returns the set, which is truthy, so each kind yields its track object.
    const tracks = kinds.map((kind) => on.add(kind) && { enabled: true, stop: () => on.delete(kind) });
    return { getTracks: () => tracks, getAudioTracks: () => tracks.slice(0, 1) } as unknown as MediaStream;
  };
  const line = { isCut: false };
  const fetch: typeof globalThis.fetch = async (path, request) => {
    if (line.isCut) throw new TypeError('Failed to fetch');
    return phone.fetch(String(path), request);
  };
  const caller = new Caller({ room: room.id, invite: room.invite }, { fetch, devices: { getUserMedia } });
  onTestFinished(() => caller.leave());
  const stands = (standing: string) => expect.poll(() => caller.sight.get().standing).toBe(standing);
  return { caller, host, on, line, stands };
}

type Invited = Awaited<ReturnType<typeof invite>>;

test.each<[string, (invited: Invited) => Promise<unknown>]>([
  ['left', async ({ caller }) => caller.leave()],
  ['ended', ({ host }) => host('close')],
  ['removed', async ({ host }) => host('state', { guest: (await host('poll')).guests[0]?.id, state: 'removed' })],
  [
    'lost',
    async ({ line }) => {
      line.isCut = true;
      const start = Date.now();
      // The caller measures silence by `Date.now`, which here runs a hundred times as fast: a
      // tenth of a second counts as ten seconds.
      const racing = vi.spyOn(Date, 'now').mockImplementation(() => start + 100 * performance.now());
      onTestFinished(() => racing.mockRestore());
    },
  ],
])('a call that is over (%s) says why, and camera and microphone are off', async (standing, end) => {
  const invited = await invite();
  await invited.caller.join('Anna');
  expect([...invited.on]).toEqual(['audio', 'video']);
  await end(invited);
  await invited.stands(standing);
  expect([...invited.on]).toEqual([]);
});

test.each<[string, Device[], boolean, string, Device[]]>([
  ['without a camera', ['audio'], false, 'waiting', ['audio']],
  ['without any device', [], false, 'refused', []],
  ['by a replaced link', ['audio', 'video'], true, 'invalid', []],
])('joining %s', async (_, allowed, isReplaced, standing, used) => {
  const { caller, host, on } = await invite(allowed);
  if (isReplaced) await host('rotate');
  await caller.join('Anna');
  expect([caller.sight.get().standing, [...on]]).toEqual([standing, used]);
  // The number of used devices doubles as the number of guests: one or none in these rows. A row
  // with both devices on would expect two guests.
  expect((await host('poll')).guests).toHaveLength(used.length);
});

test('a guest keeps their place while the connection is gone for a moment', async () => {
  const { caller, line, stands, on } = await invite();
  await caller.join('Anna');
  line.isCut = true;
  await stands('offline');
  line.isCut = false;
  await stands('waiting');
  expect(on.size).toBe(2);
});
