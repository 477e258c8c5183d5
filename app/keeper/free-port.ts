import { once } from 'node:events';
import { type AddressInfo, connect, createServer } from 'node:net';

/**
 * A port of this computer for another process to listen on, now or after a crash. An idle connection stays on it while
 * this process lives: the system then gives it to nobody who asks for just any port.
 */
export async function freePort(): Promise<number> {
  const server = createServer().listen(0, '127.0.0.1');
  await once(server, 'listening');
  const { port } = server.address() as AddressInfo;
  const caller = connect(port, '127.0.0.1');
  const [called] = await once(server, 'connection');
  server.close();
  for (const end of [caller, called]) end.on('error', () => {}).unref();
  return port;
}
