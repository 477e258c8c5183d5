import { once } from 'node:events';
import { createServer } from 'node:https';
import { generate } from 'selfsigned';
import { answeringJson, type Lamp } from './lamp.ts';

export const HUE_KEY = 'hue-key-of-the-test-bridge';

const white = { mirek_schema: { mirek_minimum: 153, mirek_maximum: 454 } };
const light = (id: string, name: string, has: object) => ({
  id,
  metadata: { name },
  owner: { rid: `of-${id}` },
  ...has,
});

const resources: Readonly<Record<string, readonly object[]>> = {
  bridge: [{ bridge_id: '001788fffe000001' }],
  light: [
    light('nave', 'Nave', { dimming: {}, color: {}, color_temperature: white }),
    light('porch', 'Porch', { dimming: {} }),
    light('tower', 'Tower', { dimming: {}, color_temperature: white }),
    light('../../../api', 'Stranger', {}),
  ],
  zigbee_connectivity: [
    { owner: { rid: 'of-nave' }, status: 'connected' },
    { owner: { rid: 'of-porch' }, status: 'connected' },
    { owner: { rid: 'of-tower' }, status: 'connectivity_issue' },
  ],
};

async function newIdentity() {
  const { private: key, cert } = await generate(undefined, { keyType: 'ec', algorithm: 'sha256' });
  return { key, cert };
}

/** A bridge whose Tower is out of reach. Its state: `pressed`, `impostor` for another certificate, `busy` for so many answers. */
export async function openHue(ip: string): Promise<Lamp> {
  const lamp: Lamp = { state: { pressed: false, impostor: false }, heard: [] };
  const [own, other] = await Promise.all([newIdentity(), newIdentity()]);
  const server = createServer(
    own,
    answeringJson(({ method, url = '', headers }, body, response) => {
      lamp.heard.push({ method, url, body });
      if (url === '/api') return [lamp.state.pressed ? { success: { username: HUE_KEY } } : { error: { type: 101 } }];
      if (headers['hue-application-key'] !== HUE_KEY) return void response.writeHead(403);
      const busy = Number(lamp.state.busy ?? 0);
      if (busy > 0) {
        lamp.state.busy = busy - 1;
        return void response.writeHead(429);
      }
      const [type = '', id] = url.replace('/clip/v2/resource/', '').split('/');
      if (id === undefined) return { errors: [], data: resources[type] };
      return { errors: id === 'tower' ? [{ description: 'communication issues' }] : [], data: [] };
    }),
  );
  server.prependListener('connection', () => server.setSecureContext(lamp.state.impostor ? other : own));
  await once(server.listen(443, ip), 'listening');
  return lamp;
}
