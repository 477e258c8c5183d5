import { createSocket, type Socket } from 'node:dgram';
import { once } from 'node:events';
import { networkInterfaces } from 'node:os';
import { orUndo } from '../../../app/shared/endings.ts';
import { inTurn } from '../../../app/shared/in-turn.ts';

/** The IPv4 addresses of this computer as they are now, each with its network card. */
export function ownCards(): ReadonlyMap<string, string> {
  const all = Object.entries(networkInterfaces()).flatMap(([card, addresses = []]) =>
    addresses.filter(({ family }) => family === 'IPv4').map(({ address }) => [address, card] as const),
  );
  return new Map(all);
}

export const ownAddresses = (): string[] => [...ownCards().keys()];

export const isLoopback = (address: string): boolean => address.startsWith('127.');

/** Reaches every program of this computer that listens at a port, where 127.0.0.1 reaches only one. */
export const LOOPBACK_BROADCAST = '127.255.255.255';

export async function bindSocket(address: string, port = 0, { shared = false } = {}): Promise<Socket> {
  const socket = createSocket({ type: 'udp4', reuseAddr: shared });
  const bind = async (): Promise<void> => {
    await once(socket.bind(port, address), 'listening');
    socket.setBroadcast(true);
  };
  await orUndo(bind, () => socket.close());
  // What a send suffers, its own callback hears. Nothing else is worth the lights.
  return socket.on('error', () => {});
}

/** The system's short name for what went wrong. */
export const codeOf = (problem: unknown): string => (problem as NodeJS.ErrnoException).code ?? String(problem);

/** A port that is listened to only for a time. Wishes are carried out in their order. */
export class Listener {
  readonly #open: () => Promise<Socket>;
  #socket: Socket | undefined;
  readonly #inTurn = inTurn();

  constructor(open: () => Promise<Socket>) {
    this.#open = open;
  }

  get socket(): Socket | undefined {
    return this.#socket;
  }

  /** Fails when the port can't be had. */
  listen(wanted: boolean): Promise<void> {
    return this.#inTurn(async () => {
      if (wanted) this.#socket ??= await this.#open();
      else {
        this.#socket?.close();
        this.#socket = undefined;
      }
    });
  }
}
