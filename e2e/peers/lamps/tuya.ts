import { createCipheriv, randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { createServer, type Socket } from 'node:net';
import TuyaStub from '@tuyapi/stub';
import config from 'tuyapi/lib/config.js';
import { BROADCAST, type Lamp, udpAt } from './lamp.ts';
import { ecb, type Frame, hmac, lengthOf, newestFrame, olderFrame, readFrame, words } from './tuya-frames.ts';

export type TuyaBulb = {
  readonly id: string;
  readonly ip: string;
  readonly key: string;
  readonly version: '3.1' | '3.3' | '3.4' | '3.5';
  readonly points: Record<string, unknown>;
};

const [HELLO, WELCOME, AGREED, STATUS, HEARTBEAT] = [3, 4, 5, 8, 9];
const [queries, controls] = [
  [10, 16],
  [7, 13],
];

/** Its state is its data points, and it hears what is set. */
export async function openTuya(bulb: TuyaBulb): Promise<Lamp> {
  const { id, ip, key, version, points } = bulb;
  const lamp: Lamp = { state: points, heard: [] };
  if (version === '3.1') {
    const stub = new TuyaStub({ id, key, ip, state: points });
    stub.startServer({ port: 6668, host: ip });
    stub.startUDPBroadcast({ interval: 1 });
  } else {
    await once(createServer((socket) => converse(socket, bulb, lamp)).listen(6668, ip), 'listening');
    await announce(bulb);
  }
  return lamp;
}

async function announce({ id, ip, version }: TuyaBulb): Promise<void> {
  const text = Buffer.from(JSON.stringify({ gwId: id, ip, version }));
  const own = await udpAt(ip, 0);
  if (version !== '3.5') {
    const datagram = olderFrame({ sequence: 0, command: 19, payload: ecb(config.UDP_KEY, text) });
    setInterval(() => {
      for (const one of ['stray', datagram]) own.send(one, 6667, BROADCAST);
    }, 1000);
    return;
  }
  (await udpAt(BROADCAST, 7000)).on('message', (datagram) => {
    const { command, payload } = readFrame(datagram, version, config.UDP_KEY);
    const asker = JSON.parse(payload.toString());
    if (command !== 0x25 || asker.from !== 'app' || lengthOf(datagram) !== datagram.length) return;
    // Bulbs differ in whether a return code comes first.
    const answer = Buffer.concat([Number(ip.at(-1)) % 2 ? words(0) : words(), text]);
    own.send(newestFrame({ sequence: 0, command: 19, payload: answer }, config.UDP_KEY), 7000, asker.ip);
  });
}

function converse(socket: Socket, { id, key: localKey, version }: TuyaBulb, { state, heard }: Lamp): void {
  let key: Buffer = Buffer.from(localKey);
  const nonce = randomBytes(16);
  let theirs: Buffer = Buffer.alloc(16);

  function send(sequence: number, command: number, content: Buffer | object): void {
    const text = content instanceof Buffer ? content : Buffer.from(JSON.stringify(content));
    const mark = command === STATUS ? Buffer.concat([Buffer.from(version)], 15) : words();
    const frame = (...parts: Buffer[]) => ({ sequence, command, payload: Buffer.concat(parts) });
    const sealed = (bytes: Buffer) => (bytes.length > 0 ? ecb(key, bytes) : bytes);
    if (version === '3.3') socket.write(olderFrame(frame(mark, sealed(text))));
    if (version === '3.4') socket.write(olderFrame(frame(sealed(Buffer.concat([mark, text]))), key));
    if (version === '3.5') socket.write(newestFrame(frame(words(0), mark, text), key));
  }

  function hear({ sequence, command, payload }: Frame): void {
    if (command === HELLO) {
      theirs = payload;
      send(sequence, WELCOME, Buffer.concat([nonce, hmac(key, theirs)]));
    } else if (command === AGREED) {
      const mixed = Buffer.from(nonce.map((byte, index) => byte ^ theirs.readUInt8(index)));
      key =
        version === '3.4'
          ? ecb(key, mixed).subarray(0, 16)
          : createCipheriv('aes-128-gcm', key, theirs.subarray(0, 12)).update(mixed);
    } else if (command === HEARTBEAT) send(sequence, command, words());
    else if (queries.includes(command)) send(sequence, command, { devId: id, dps: state });
    else if (controls.includes(command)) {
      const wish = JSON.parse(payload.subarray(payload.indexOf('{')).toString());
      const { dps } = wish.data ?? wish;
      heard.push(dps);
      Object.assign(state, dps);
      send(sequence, command, words());
      send(0, STATUS, version === '3.3' ? { devId: id, dps } : { protocol: 4, data: { dps } });
    }
  }

  socket.on('error', () => {});
  socket.on('data', (bytes) => {
    for (let rest = bytes; rest.length > 0; rest = rest.subarray(lengthOf(rest))) {
      try {
        hear(readFrame(rest.subarray(0, lengthOf(rest)), version, key));
      } catch {
        // What it can't read it answers all the same, under its own key.
        send(1, WELCOME, randomBytes(48));
      }
    }
  });
}
