import { once } from 'node:events';
import { createServer } from 'node:http';
import mdns from 'multicast-dns';
import { answeringJson, type Lamp } from './lamp.ts';

const SERVICE = '_wled._tcp.local';

/** With `movedTo` in its state it redirects every request. */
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

  const [instance, host] = [`${mac}.${SERVICE}`, `wled-${mac}.local`];
  const responder = mdns().on('query', ({ questions }) => {
    if (!questions.some(({ name, type }) => name === SERVICE && type === 'PTR')) return;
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
