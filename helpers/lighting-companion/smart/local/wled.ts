/*
 * Finds WLED lamps by multicast DNS and reads and commands them through their JSON interface over
 * HTTP. A search only yields addresses, so each one is asked for its id before it counts as a
 * lamp. Reading and applying start with the same question, which ties a command to the lamp and
 * not just to its address. Answers are checked before they are used, and what doesn't fit is
 * refused.
 */
import { setTimeout as wait } from 'node:timers/promises';
import mdns from 'multicast-dns';
import { isByte, isFlag } from '../../../../app/shared/check.ts';
import {
  isLocalLightId,
  isPrivateIpv4,
  type LocalSmartState,
  MOST_SMART_LIGHTS,
} from '../../../../app/shared/lighting/smart-lights.ts';
import { asRecord, type Loose } from '../../../../app/shared/record.ts';
import { refuseUnless } from '../../../../app/shared/refusal.ts';
import { withDeadline } from '../deadline.ts';
import { askOver, overTcp, type Question } from '../http.ts';
import { ownName, privateInterfaces } from '../lan.ts';
import { type Driver, type FoundLamp, NAME_MS, ROUND_MS, SEARCH_ROUNDS } from './driver.ts';

const SERVICE = '_wled._tcp.local';
/** A lamp needs four. Each is compared with the others, and the show waits meanwhile: a stranger must not send thousands. */
const MOST_RECORDS = 256;
const STRANGER = 'What answers at that address is no WLED light.';

export const wled: Driver = {
  control: 'Local WLED control: power and brightness',

  async find(signal) {
    // The addresses are asked side by side, each with its own deadline. One that is silent or no
    // WLED lamp adds nothing and doesn't fail the search.
    const asked = [...(await announcedAddresses(signal))].map((ip) =>
      withDeadline(NAME_MS, signal, (soon) => identify(ip, undefined, soon)).catch(() => []),
    );
    return (await Promise.all(asked)).flat();
  },

  async read(ip, id, signal) {
    const lamp = await identify(ip, id, signal);
    return { ...lamp, state: stateOf(await ask(ip, { path: '/json/state' }, signal)) };
  },

  async apply({ ip, id }, { on, brightness }, signal) {
    // The router may have given the address to another lamp since.
    await identify(ip, id, signal);
    // Brightness 0.2 becomes 51. One such as 0.001 rounds to 0 and is sent as off, so that a lamp
    // is never told to be on at no brightness.
    const bri = Math.round(brightness * 255);
    // With `v` WLED answers with its full state, which `stateOf` needs to report what the lamp
    // really did.
    const body = { on: on && bri > 0, bri, v: true };
    return stateOf(await ask(ip, { method: 'POST', path: '/json/state', body }, signal));
  },
};

async function ask(ip: string, question: Question, signal: AbortSignal): Promise<Loose> {
  const { status, body } = await overTcp(ip, 80, signal, (socket) => askOver(socket, ip, question));
  // Any other status is refused, a redirect included.
  refuseUnless(status === 200, STRANGER);
  return asRecord(body);
}

async function identify(ip: string, expected: string | undefined, signal: AbortSignal): Promise<FoundLamp> {
  const { mac, name } = await ask(ip, { path: '/json/info' }, signal);
  // Ids are compared in lower case. A missing `mac` gives false, which is no valid id either.
  const id = typeof mac === 'string' && mac.toLowerCase();
  refuseUnless(isLocalLightId(id), STRANGER);
  // Without an expected id, as in a search or a first connection, whichever WLED lamp answers is
  // accepted.
  refuseUnless(expected === undefined || id === expected, 'Another light has that address now.');
  return { id, ip, name: ownName(name) };
}

function stateOf({ on, bri }: Loose): LocalSmartState {
  refuseUnless(isFlag(on) && isByte(bri), STRANGER);
  return { on, brightness: bri / 255 };
}

/**
 * Sends the question from each private interface, in several rounds because datagrams get lost,
 * and gathers addresses meanwhile. The set drops repeated answers.
 */
async function announcedAddresses(signal: AbortSignal): Promise<ReadonlySet<string>> {
  const heard = new Set<string>();
  const askers = privateInterfaces().map(({ address }) =>
    mdns({ interface: address, bind: '0.0.0.0' })
      .on('error', () => {})
      .on('response', ({ answers, additionals }, sender) => {
        for (const ip of addressesIn([...answers, ...additionals].slice(0, MOST_RECORDS), sender.address)) {
          // Addresses outside the private ranges are dropped, and the set stops growing at the
          // limit, however many answers come.
          if (isPrivateIpv4(ip) && heard.size < MOST_SMART_LIGHTS) heard.add(ip);
        }
      }),
  );
  try {
    for (let round = 0; round < SEARCH_ROUNDS; round++) {
      for (const asker of askers) asker.query(SERVICE, 'PTR');
      // An abort makes this wait reject at once, and the `finally` below still closes the sockets.
      await wait(ROUND_MS, undefined, { signal });
    }
  } finally {
    for (const asker of askers) asker.destroy();
  }
  return heard;
}

/** Service, instance, host, address. A lamp that leaves out a link of that chain is taken to be the sender. */
function addressesIn(records: mdns.ResponsePacket['answers'], sender: string): string[] {
  // DNS names ignore case. An undefined name matches no record, so a broken chain yields an empty
  // list instead of an error.
  const named = (name: string | undefined) => records.filter((one) => one.name.toLowerCase() === name?.toLowerCase());
  return named(SERVICE)
    .filter((record) => record.type === 'PTR')
    .map((pointer) => {
      // For example, the service points to balcony._wled._tcp.local, whose SRV record names
      // balcony.local, whose A record holds 10.77.0.11.
      const instance = 'data' in pointer ? String(pointer.data) : undefined;
      const [host] = named(instance).flatMap((record) => (record.type === 'SRV' ? record.data.target : []));
      const [address] = named(host).flatMap((record) => (record.type === 'A' ? record.data : []));
      return address ?? sender;
    });
}
