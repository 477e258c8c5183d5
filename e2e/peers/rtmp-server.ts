import { once } from 'node:events';
import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { type AddressInfo, connect } from 'node:net';
import { join } from 'node:path';
import { createServer, type Server } from 'node:tls';
import { prepareCertificate } from '../../app/keeper/certificate.ts';
import { freePort } from '../../app/keeper/free-port.ts';
import { Film } from './film.ts';
import type { Command, Namespace } from './network.ts';
import { Peer } from './peer.ts';

/** Debian's nginx as a streaming platform: it takes any key, and keeps what arrives. */
export class RtmpServer {
  readonly #peer = new Peer('rtmp');
  readonly #address: string;
  readonly #port: number;
  readonly #folder = join(this.#peer.folder, 'received');
  readonly #inside: Namespace | undefined;
  #secure: Server | undefined;

  private constructor(address: string, port: number, inside?: Namespace) {
    this.#inside = inside;
    this.#address = address;
    this.#port = port;
    mkdirSync(this.#folder);
    writeFileSync(
      join(this.#peer.folder, 'nginx.conf'),
      `load_module /usr/lib/nginx/modules/ngx_rtmp_module.so;
      daemon off; master_process off; pid nginx.pid; error_log stderr warn;
      events {}
      rtmp {
        access_log off;
        server {
          listen ${address}:${port};
          application live { live on; record all; record_path ${this.#folder}; }
        }
      }`,
    );
  }

  /** `inside`: on the loopback of that namespace. */
  static async open(inside?: Namespace): Promise<RtmpServer> {
    return RtmpServer.#open(new RtmpServer('127.0.0.1', await freePort(), inside));
  }

  /** At the usual port of an address on this computer's loopback: the same one at every start. */
  static openAt(address: string): Promise<RtmpServer> {
    return RtmpServer.#open(new RtmpServer(address, 1935));
  }

  static async #open(server: RtmpServer): Promise<RtmpServer> {
    await server.start();
    return server;
  }

  /** What a destination calls its ingest URL. */
  get url(): string {
    return `rtmp://${this.#address}:${this.#port}/live`;
  }

  /** Also once more after `stop`. */
  async start(): Promise<void> {
    const { folder } = this.#peer;
    const command: Command = ['/usr/sbin/nginx', '-p', folder, '-e', 'stderr', '-c', 'nginx.conf'];
    await this.#peer.start(this.#inside?.enter(command) ?? command, {
      isReady: async () => {
        if (this.#inside) return (await this.#inside.run('ss', '-Hltn', `sport = :${this.#port}`)) !== '';
        const caller = connect(this.#port, this.#address);
        const isOpen = await once(caller, 'connect').then(Boolean, () => false);
        caller.destroy();
        return isOpen;
      },
    });
  }

  /** The same server behind TLS, with a certificate that only whoever is given its file trusts. */
  async secure(): Promise<{ readonly url: string; readonly certificate: string }> {
    const folder = join(this.#peer.folder, 'tls');
    await prepareCertificate(folder, ['localhost']);
    const certificate = join(folder, 'cert.pem');
    const pair = { key: readFileSync(join(folder, 'key.pem')), cert: readFileSync(certificate) };
    this.#secure = createServer(pair, (outer) => {
      const inner = connect(this.#port, this.#address);
      outer.pipe(inner).pipe(outer);
      outer.on('error', () => inner.destroy());
      inner.on('error', () => outer.destroy());
    }).listen(0, '127.0.0.1');
    await once(this.#secure, 'listening');
    return { url: `rtmps://localhost:${(this.#secure.address() as AddressInfo).port}/live`, certificate };
  }

  /** What has arrived under a key since its sender last connected. */
  received(key: string): Film {
    return new Film(join(this.#folder, `${key}.flv`));
  }

  /** An accident. */
  stop(): Promise<void> {
    return this.#peer.stop('SIGKILL');
  }

  async close(): Promise<void> {
    this.#secure?.close();
    await this.#peer.close();
  }
}
