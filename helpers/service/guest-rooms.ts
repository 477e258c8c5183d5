import { type Context, Hono } from 'hono';
import { getCookie, setCookie } from 'hono/cookie';
import { settings } from '../../app/settings.ts';
import {
  type GuestPeerSignal,
  isGuestState,
  LONGEST_GUEST_NAME,
  readGuestPeerSignal,
} from '../../app/shared/guest-room.ts';
import { GuestRoom } from './guest-room.ts';
import type { Network } from './network/network.ts';
import { Places } from './places.ts';
import { atMost, connection, type Fields, HttpRefusal, nameOf, readFields, text } from './requests.ts';
import type { Sessions } from './sessions.ts';

/** Holds the token of the browser's last guest, for whoever loads the page again or opens the link once more. */
const GUEST_COOKIE = 'corvellan-guest';

/** For so long after its end, a room's guests can still ask, and learn of it. */
const FAREWELL_MS = 30_000;

export type GuestRoomServices = { readonly sessions: Sessions; readonly network: Network; readonly now: () => number };

const invalid = () => new HttpRefusal(400, 'Invalid guest request');

function cursorOf({ cursor }: Fields): number {
  if (typeof cursor !== 'number' || !Number.isSafeInteger(cursor) || cursor < 0) throw invalid();
  return cursor;
}

function pageOf({ after = null }: Fields): string | null {
  if (after === null || (typeof after === 'string' && /^\d{0,15}$/.test(after))) return after;
  throw invalid();
}

function payloadOf({ payload }: Fields): GuestPeerSignal {
  const signal = readGuestPeerSignal(payload);
  if (!signal) throw invalid();
  return signal;
}

/** What helps host and guests to find each other. */
function iceSettings() {
  const { guestIceAddresses: urls, guestRelayUser: username, guestRelayPassword: credential } = settings;
  return {
    iceServers: urls.length > 0 ? [{ urls, username, credential }] : [],
    relay: urls.some((url) => /^turns?:/i.test(url)),
  };
}

/**
 * Rooms for remote callers, in memory only: after a restart they have ended. A host is known by their account. A guest
 * needs none: the invitation admits them, and the token that they get for it stands for them from then on.
 */
export function guestRoomRoutes({ sessions, network, now }: GuestRoomServices): Hono {
  const rooms = new Places<GuestRoom>((room) => room.isAbandoned);
  let farewellUntil = 0;
  network.expectWhile('guests', () => rooms.isAnyInUse || now() < farewellUntil);

  function roomOf(fields: Fields): GuestRoom {
    const room = rooms.get(text(fields.room).toLowerCase());
    if (!room) throw new HttpRefusal(404, 'This guest room has ended.', { ended: true, code: 'room-ended' });
    return room;
  }

  function signedIn(c: Context): string {
    const account = sessions.anyAccount(c);
    if (!account) throw new HttpRefusal(401, 'Sign in to host guests');
    return account;
  }

  function hosted(c: Context, fields: Fields): GuestRoom {
    const room = roomOf(fields);
    // A session that ends in the middle of a call must not take the guests off air: its console may go on.
    if (room.host.browser === sessions.browser(c) || room.host.account === signedIn(c)) return room;
    throw new HttpRefusal(403, 'This guest room belongs to another account.');
  }

  function joined(fields: Fields): { readonly room: GuestRoom; readonly guestId: string } {
    const room = roomOf(fields);
    return { room, guestId: room.recognise(text(fields.token)) };
  }

  const actions = new Map(
    Object.entries<(fields: Fields, c: Context) => Fields | undefined | Promise<Fields | undefined>>({
      async create(_, c) {
        const room = new GuestRoom({ account: signedIn(c), browser: sessions.browser(c) }, now);
        rooms.set(room.id, room, connection(c));
        return { id: room.id, invite: room.newInvite(), ...iceSettings(), reach: await network.reach('guests') };
      },
      /** A page that was loaded again, or another window, takes up the room of the one before. */
      async resume(fields, c) {
        const room = hosted(c, fields);
        return { id: room.id, invite: room.invite, ...iceSettings(), reach: await network.reach('guests') };
      },
      async close(fields, c) {
        const room = hosted(c, fields);
        if (room.hasGuests) farewellUntil = now() + FAREWELL_MS;
        rooms.delete(room.id);
        return void (await network.follow());
      },
      rotate: async (fields, c) => ({ invite: hosted(c, fields).newInvite(), reach: await network.reach('guests') }),
      poll: (fields, c) => hosted(c, fields).poll(cursorOf(fields), pageOf(fields)),
      state(fields, c) {
        const room = hosted(c, fields);
        const { guest, state, reconnect } = fields;
        if (!isGuestState(state)) throw invalid();
        if (state === 'removed') return void room.remove(text(guest));
        return { guest: room.setState(text(guest), state, reconnect === true) };
      },
      signal: (fields, c) =>
        void hosted(c, fields).signal('fromHost', text(fields.guest), fields.generation, payloadOf(fields)),

      join(fields, c) {
        const room = roomOf(fields);
        const name = nameOf(fields.name);
        if (name === '' || name.length > LONGEST_GUEST_NAME) {
          throw new HttpRefusal(400, `Enter your name, in at most ${LONGEST_GUEST_NAME} characters.`);
        }
        const joined = room.join(text(fields.invite), name, getCookie(c, GUEST_COOKIE));
        setCookie(c, GUEST_COOKIE, joined.token, {
          path: '/api/guest-room',
          httpOnly: true,
          sameSite: 'Strict',
          secure: c.req.header('origin')?.startsWith('https:') ?? false,
        });
        return { ...joined, ...iceSettings() };
      },
      'guest-poll'(fields) {
        const { room, guestId } = joined(fields);
        return room.pollAsGuest(guestId, cursorOf(fields));
      },
      'guest-signal'(fields) {
        const { room, guestId } = joined(fields);
        return void room.signal('toHost', guestId, fields.generation, payloadOf(fields));
      },
      leave(fields) {
        const { room, guestId } = joined(fields);
        return void room.leave(guestId);
      },
    }),
  );

  // The desktop program asks, before it hands a link to another program.
  const routes = new Hono().get('/guest-origin', async (c) =>
    c.json({ origin: (await network.reach('guests')).origin }),
  );
  return routes.post('/guest-room', atMost(1), async (c) => {
    const fields = await readFields(c);
    const action = actions.get(text(fields.action));
    if (!action) throw invalid();
    rooms.forgetAbandoned();
    return c.json({ ok: true, ...(await action(fields, c)) });
  });
}
