import { randomBytes } from 'node:crypto';
import { once } from 'node:events';
import { type AddressInfo, connect, createServer, type Socket } from 'node:net';
import { connect as connectSecurely } from 'node:tls';
import { Refusal } from '../../shared/refusal.ts';
import type { Login } from '../address.ts';
import { framed, type Rewrite } from './framing.ts';
import { RtspRewriter } from './rewriter.ts';

const SILENCE_MS = 12_000;

export type RtspTunnel = {
  /** For the decoder, with the login in it. */
  readonly url: string;
  /** The decoder proves who it is by giving this as its name. */
  readonly capability: string;
  close(): void;
};

type Wish = { readonly url: string; readonly auth: Login; readonly onFailure: (problem: Error) => void };

/** Leads one decoder to one camera. Nothing that the camera says can send the decoder elsewhere. */
export async function createTunnel({ url, auth, onFailure }: Wish): Promise<RtspTunnel> {
  const camera = new URL(url);
  const capability = randomBytes(24).toString('hex');
  const listener = createServer().listen(0, '127.0.0.1');
  await once(listener, 'listening');
  const local = `127.0.0.1:${(listener.address() as AddressInfo).port}`;
  const rewriter = new RtspRewriter({ camera, auth, local, capability });
  const sockets: Socket[] = [];
  let isClosed = false;

  function close(): void {
    isClosed = true;
    listener.close();
    for (const socket of sockets) socket.destroy();
  }
  function fail(problem: Error): void {
    if (!isClosed) onFailure(problem);
    close();
  }
  function lead(from: Socket, rewrite: Rewrite, to: Socket): void {
    sockets.push(from);
    from.on('error', () => fail(new Refusal('Network camera connection interrupted.'))).on('end', close);
    const framer = framed(rewrite).on('error', fail);
    from.setNoDelay().pipe(framer).pipe(to);
  }

  listener.on('connection', (decoder) => {
    if (sockets.length > 0) return void decoder.destroy();
    listener.close();
    const dialled = dial(camera).setTimeout(SILENCE_MS, () => fail(new Refusal('Camera stopped sending video.')));
    lead(decoder.setTimeout(SILENCE_MS, close), rewriter.outbound, dialled);
    lead(dialled, rewriter.inbound, decoder);
  });
  // The decoder undoes percent signs, which a URL would leave as they are.
  const login = auth.username ? `${encodeURIComponent(auth.username)}:${encodeURIComponent(auth.password)}@` : '';
  return { url: `rtsp://${login}${local}${camera.pathname}${camera.search}`, capability, close };
}

function dial({ protocol, hostname: host, port }: URL): Socket {
  return protocol === 'rtsps:'
    ? connectSecurely({ host, port: Number(port) || 322 })
    : connect({ host, port: Number(port) || 554 });
}
