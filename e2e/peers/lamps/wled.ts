import { createSocket } from 'node:dgram';
import { once } from 'node:events';
import { createServer } from 'node:http';
import mdns from 'multicast-dns';
import { answeringJson, type Lamp } from './lamp.ts';

const SERVICE = '_wled._tcp.local';

/** As many records as a packet holds. Each has the service for its name, and for its content too. */
const endlessAnswer = Buffer.concat([
  Buffer.from('00008400000011f800000000', 'hex'),
  Buffer.from('\x05_wled\x04_tcp\x05local\0'),
  Buffer.from('c00c000c00010000000a0002c00c'.repeat(0x11f8).slice(4), 'hex'),
]);

/** With `movedTo` in its state it redirects every request. With `isEndless` a search hears that answer too. */
export async function openWled(ip: string, mac: string, name: string): Promise<Lamp> {
  const lamp: Lamp = { state: { mac, on: true, bri: 128 }, heard: [] };
  const { state } = lamp;
  const server = createServer(
    answeringJson(({ method, url }, body, response) => {
      lamp.heard.push(`${method} ${url}`);
      if (state.movedTo) response.writeHead(307, { Location: `http://${state.movedTo}${url}` });
      if (url === '/json/info') return { mac: state.mac, name };
      if (method === 'POST') Object.assign(state, { on: body.on && body.bri !== 0, bri: body.bri || state.bri });
      return method === 'POST' && !body.v ? { success: true } : { on: state.on, bri: state.bri };
    }),
  );
  await once(server.listen(80, ip), 'listening');

  const socket = createSocket('udp4');
  const [instance, host] = [`${mac}.${SERVICE}`, `wled-${mac}.local`];
  const responder = mdns().on('query', ({ questions }) => {
    if (!questions.some(({ name, type }) => name === SERVICE && type === 'PTR')) return;
    if (state.isEndless) for (let count = 0; count < 3; count++) socket.send(endlessAnswer, 5353, '224.0.0.251');
    responder.respond({
      answers: [{ name: SERVICE, type: 'PTR', data: instance }],
      additionals: [
        { name: instance, type: 'SRV', data: { port: 80, target: host } },
        { name: host, type: 'A', data: ip },
      ],
    });
  });
  await once(responder, 'ready');
  return lamp;
}
