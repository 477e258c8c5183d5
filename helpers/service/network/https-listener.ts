import { once } from 'node:events';
import { readFile } from 'node:fs/promises';
import { createServer, type Server } from 'node:https';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { getRequestListener } from '@hono/node-server';
import { prepareCertificate } from '../../../app/keeper/certificate.ts';
import { portsFrom } from '../../../app/runtime/helper-greeting.ts';
import { Refusal } from '../../../app/shared/refusal.ts';
import { limitPatience } from '../patience.ts';
import type { NetworkOptions } from './network.ts';

export type HttpsOptions = {
  /** 0 takes a free one. */
  readonly httpsPort: number;
  /** Files of the owner's own certificate and its key. Empty: one is made. */
  readonly httpsCertificate: string;
  readonly httpsKey: string;
};

type Options = HttpsOptions & Pick<NetworkOptions, 'guestAddress'>;
type Fetch = Parameters<typeof getRequestListener>[0];

/** The service's second listener, for other devices: a page gets camera and microphone only over https. */
export class HttpsListener {
  readonly #options: Options;
  readonly #folder: string;
  readonly #fetch: Fetch;
  #server: Server | undefined;
  #names = '';

  /** `folder` keeps the certificate that is made here. */
  constructor(options: Options, folder: string, fetch: Fetch) {
    this.#options = options;
    this.#folder = folder;
    this.#fetch = fetch;
  }

  get port(): number {
    return (this.#server?.address() as AddressInfo | undefined)?.port ?? this.#options.httpsPort;
  }

  get isSelfSigned(): boolean {
    return !this.#options.httpsCertificate && !this.#options.httpsKey;
  }

  /** Also while it is open: the computer may have got another address. Fails with a `Refusal`. */
  async open(names: readonly string[]): Promise<void> {
    if (this.#server && this.#names === names.join()) return;
    try {
      const identity = await this.#identity(names);
      this.#server?.setSecureContext(identity);
      this.#server ??= await this.#listen(createServer(identity, getRequestListener(this.#fetch)));
      this.#names = names.join();
    } catch (problem) {
      if (problem instanceof Refusal) throw problem;
      throw new Refusal(
        this.isSelfSigned
          ? 'The certificate for other devices could not be made. Is the disk full?'
          : 'The files in CORVELLAN_HTTPS_CERTIFICATE and CORVELLAN_HTTPS_KEY can’t be used.',
      );
    }
  }

  close(): void {
    this.#server?.close();
    this.#server?.closeAllConnections();
    this.#server = undefined;
  }

  async #identity(names: readonly string[]) {
    let { httpsCertificate: cert, httpsKey: key } = this.#options;
    if (this.isSelfSigned) {
      await prepareCertificate(this.#folder, names);
      [cert, key] = [join(this.#folder, 'cert.pem'), join(this.#folder, 'key.pem')];
    }
    return { cert: await readFile(cert), key: await readFile(key) };
  }

  /** Somebody else on this computer may have left the program open, with phones of their own. */
  async #listen(server: Server): Promise<Server> {
    const { httpsPort, guestAddress } = this.#options;
    limitPatience(server);
    // The router forwards callers to the one port that the owner has named to it.
    for (const port of guestAddress ? [httpsPort] : portsFrom(httpsPort)) {
      try {
        await once(server.listen(port), 'listening');
        return server;
      } catch (problem) {
        console.error((problem as Error).message);
      }
    }
    throw new Refusal(`Port ${httpsPort} can’t be opened for other devices. Name another in CORVELLAN_HTTPS_PORT.`);
  }
}
