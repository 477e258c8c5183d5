import { expect, test } from 'vitest';
import { openService } from '../../../../../helpers/service/testing/service.ts';
import { RelayRefusal } from '../../../shell/engine/ask-relay.ts';
import { parseGuestDeviceId } from '../../model/guests.ts';
import { guestInviteUrl, guestRoomRequest, parseGuestInvite } from './guest-room.ts';

test('the console’s link admits a guest to the service’s room, and a refusal tells whether the room has ended', async () => {
  const browser = (await openService()).browser();
  const ask = (request: Parameters<typeof guestRoomRequest>[1]) =>
    guestRoomRequest((path, init) => browser.fetch(String(path), init), request);
  await expect(ask({ action: 'create' })).rejects.toMatchObject({ message: 'Sign in to host guests', ended: false });
  await browser.post('/api/accounts', {
    action: 'create',
    email: 'ruth@example.org',
    name: 'R',
    password: 'Sunday-2026',
  });

  const { id, invite } = await ask({ action: 'create' });
  const link = guestInviteUrl('https://church.example/?mode=streaming#top', {
    room: String(id),
    invite: String(invite),
  });
  expect(link).toBe(`https://church.example/guest?join=${id}.${invite}`);
  expect(await ask({ action: 'join', name: 'Anna', ...parseGuestInvite(link) })).toHaveProperty('guest.name', 'Anna');

  await ask({ action: 'close', room: id });
  const refusal = await ask({ action: 'poll', room: id, cursor: 0 }).catch((problem: unknown) => problem);
  expect(refusal instanceof RelayRefusal && refusal.ended).toBe(true);
});

test('a failure without words gets some', async () => {
  const failing = async () => Response.json({}, { status: 502 });
  await expect(guestRoomRequest(failing, { action: 'create' })).rejects.toThrow('Guest request failed');
});

const [room, invite] = ['0A1b2c3d-0000-4000-8000-000000000000', 'aF'.repeat(32)];

test('a link is made only where a guest’s browser would give its camera, and only of a real invitation', () => {
  expect(guestInviteUrl('http://localhost:8000/', { room, invite })).toContain('//localhost:8000/guest?');
  expect(() => guestInviteUrl('http://192.168.1.20/', { room, invite })).toThrow('Guest invitations require HTTPS');
  expect(() => guestInviteUrl('https://a.example/', { room, invite: 'aF' })).toThrow('Invalid guest invitation');
});

test.each([
  [`https://a.example/guest?room=${room}&invite=old#invite=${invite}`, true],
  [`https://a.example/guest?room=${room}&invite=${invite}`, true],
  [`https://a.example/guest?join=${room}.${invite}.more`, false],
  [`https://a.example/guest?join=&room=${room}&invite=${invite}`, false],
  [`guest?join=${room}.${invite}`, false],
])('link %# is read or not', (link, read) => {
  expect(parseGuestInvite(link)).toEqual(read ? { room, invite } : undefined);
});

test('only a guest’s device id names a guest', () => {
  const longest = 'a_-1'.repeat(32);
  expect(parseGuestDeviceId(`guest:${longest}`)).toBe(longest);
  for (const id of [`guest:${longest}a`, 'guest:a.b', 'guest:', 'guest:a\n', 'camera-1', undefined]) {
    expect(parseGuestDeviceId(id)).toBeUndefined();
  }
});
