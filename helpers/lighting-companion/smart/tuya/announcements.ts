/*
 * Listens for the datagrams by which Tuya bulbs make themselves known, and asks for them by
 * broadcast as well. Whatever arrives goes through `contentOf`, which picks one of two frame
 * formats and gives undefined for anything unreadable. Entries with a valid id and a private
 * address are gathered by id until the rounds are over. `sealed` and `unsealed` are two sides of
 * one format and must change together.
 */
import { createCipheriv, createDecipheriv, randomBytes } from 'node:crypto';
import { setTimeout as wait } from 'node:timers/promises';
import config from 'tuyapi/lib/config.js';
import codec from 'tuyapi/lib/message-parser.js';
import {
  isPrivateIpv4,
  MOST_SMART_LIGHTS,
  type TuyaAnnouncement,
} from '../../../../app/shared/lighting/smart-lights.ts';
import { isSafeId } from '../../../../app/shared/lighting/values.ts';
import { asRecord } from '../../../../app/shared/record.ts';
import { refuseUnless } from '../../../../app/shared/refusal.ts';
import { bindSocket } from '../../network/sockets.ts';
import { jsonIn } from '../http.ts';
import { privateInterfaces } from '../lan.ts';

/** Older bulbs announce themselves every five seconds, at the first two. Those of protocol 3.5 wait to be asked. */
const PORTS = [6666, 6667, 7000];
const ASKING_PORT = 7000;
const ROUNDS = 3;
/**
 * Three rounds take six seconds, enough to hear a bulb that speaks up every five.
 */
const ROUND_MS = 2000;

// The frame of protocol 3.5, which the library gets wrong in searches: head, length, nonce, text, tag, tail.
const HEAD = Buffer.from('0000669900000000000000000025', 'hex');
const TAIL = Buffer.from('00009966', 'hex');
/**
 * The header is the 14 bytes of `HEAD` and 4 for the length.
 */
const [HEADER, NONCE, TAG] = [18, 12, 16];

/** The library's own search ends at the first datagram that it can't read. */
export async function hearAnnouncements(signal: AbortSignal): Promise<TuyaAnnouncement[]> {
  const heard = new Map<string, TuyaAnnouncement>();
  // A port that can't be opened is left out, and the search goes on with the others.
  const opened = await Promise.all(PORTS.map((port) => bindSocket('0.0.0.0', port, { shared: true }).catch(() => [])));
  const sockets = opened.flat();
  // The last socket opened does the asking: the one at port 7000, if that could be had.
  const asker = sockets.at(-1);
  refuseUnless(asker !== undefined, 'Another program holds the ports at which bulbs announce themselves.');
  for (const socket of sockets) {
    socket.on('message', (datagram) => {
      const { gwId: id, ip } = asRecord(contentOf(datagram));
      // A bulb heard again replaces its entry, so its latest address counts. At the limit nothing
      // more is taken in.
      if (isSafeId(id) && isPrivateIpv4(ip) && heard.size < MOST_SMART_LIGHTS) heard.set(id, { id, ip });
    });
  }
  try {
    for (let round = 0; round < ROUNDS && !signal.aborted; round++) {
      for (const { address, broadcast } of privateInterfaces()) {
        asker.send(sealed({ from: 'app', ip: address }), ASKING_PORT, broadcast);
      }
      // This wait doesn't heed the signal. An abort takes effect at the end of the round, after
      // which the sockets are closed and the search throws.
      await wait(ROUND_MS);
    }
  } finally {
    for (const socket of sockets) socket.close();
  }
  signal.throwIfAborted();
  return [...heard.values()];
}

function contentOf(datagram: Buffer): unknown {
  try {
    // The first four bytes tell the formats apart. A datagram shorter than that throws here and is
    // dropped.
    if (datagram.readUInt32BE() === HEAD.readUInt32BE()) return unsealed(datagram);
    return new codec.MessageParser({ key: config.UDP_KEY, version: '3.3' }).parse(datagram)[0]?.payload;
  } catch {
    return undefined;
  }
}

function sealed(content: object): Buffer {
  const [text, nonce] = [Buffer.from(JSON.stringify(content)), randomBytes(NONCE)];
  const header = Buffer.concat([HEAD], HEADER);
  // The length covers nonce, text and tag, but neither header nor tail: a text of 31 bytes gives
  // 12 + 31 + 16 = 59, in a frame of 81.
  header.writeUInt32BE(NONCE + text.length + TAG, HEAD.length);
  // The header goes unencrypted but is covered by the tag, except for its first four bytes.
  // `unsealed` must leave out the same four.
  const cipher = createCipheriv('aes-128-gcm', config.UDP_KEY, nonce).setAAD(header.subarray(4));
  return Buffer.concat([header, nonce, cipher.update(text), cipher.final(), cipher.getAuthTag(), TAIL]);
}

function unsealed(frame: Buffer): unknown {
  const body = frame.subarray(HEADER, HEADER + frame.readUInt32BE(HEAD.length));
  const decipher = createDecipheriv('aes-128-gcm', config.UDP_KEY, body.subarray(0, NONCE), { authTagLength: TAG });
  decipher.setAAD(frame.subarray(4, HEADER)).setAuthTag(body.subarray(-TAG));
  // `final` throws when the tag doesn't match, so altered frames, or those under another key,
  // never reach the JSON.
  const text = Buffer.concat([decipher.update(body.subarray(NONCE, -TAG)), decipher.final()]);
  // Some put a return code first.
  return jsonIn(text) ?? jsonIn(text.subarray(4));
}
