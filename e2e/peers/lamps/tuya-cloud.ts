import { createHmac } from 'node:crypto';
import { once } from 'node:events';
import { createServer } from 'node:http';
import { answeringJson, type Lamp } from './lamp.ts';

export type TuyaProject = {
  readonly clientId: string;
  readonly secret: string;
  readonly devices: Readonly<Record<string, { readonly name: string; readonly local_key: string }>>;
};

const NOTHING_HASHED = 'e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855';
const TOKEN = 'token-1';

/** A developer project, in plain HTTP. It checks signatures. */
export async function openTuyaCloud(ip: string, { clientId, secret, devices }: TuyaProject): Promise<Lamp> {
  const server = createServer(
    answeringJson(({ url = '', headers }) => {
      const isForToken = url === '/v1.0/token?grant_type=1';
      const signed = [`${clientId}${isForToken ? '' : TOKEN}${headers.t}GET`, NOTHING_HASHED, '', url].join('\n');
      const isSound =
        headers.sign === createHmac('sha256', secret).update(signed).digest('hex').toUpperCase() &&
        headers.client_id === clientId &&
        headers.sign_method === 'HMAC-SHA256' &&
        headers.access_token === (isForToken ? undefined : TOKEN);
      const result = isForToken ? { access_token: TOKEN } : devices[url.replace('/v1.0/devices/', '')];
      return isSound && result ? { success: true, result: { ...result, ip: '203.0.113.9' } } : { success: false };
    }),
  );
  await once(server.listen(80, ip), 'listening');
  return { state: {}, heard: [] };
}
