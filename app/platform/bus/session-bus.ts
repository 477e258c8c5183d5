import { connect, type Socket } from 'node:net';
import { type BusMessage, createClient, type InterfaceDescription, type MessageBus } from '@homebridge/dbus-native';
import { within } from '../../shared/waiting.ts';
import type { Ending } from '../platform.ts';

/** A service of the desktop may have to be started first. */
const ANSWER_MS = 5000;

const daemon = {
  destination: 'org.freedesktop.DBus',
  path: '/org/freedesktop/DBus',
  interface: 'org.freedesktop.DBus',
};

type SignalName = Pick<BusMessage, 'path' | 'interface' | 'member'>;

/** The message bus of the person's desktop, over which programs offer trays and file dialogs. */
export class SessionBus {
  /** Its own unique name. */
  name = '';
  /** The connection has ended, by `close` or by itself. */
  readonly ended: Promise<void>;
  readonly #socket: Socket;
  readonly #bus: MessageBus;

  private constructor(socket: Socket) {
    this.#socket = socket;
    this.ended = new Promise((resolve) => socket.once('close', () => resolve()));
    this.#bus = createClient({ stream: socket });
    this.#bus.connection.on('error', () => socket.destroy());
  }

  /** Nothing where the desktop has none. */
  static async open(address = process.env.DBUS_SESSION_BUS_ADDRESS): Promise<SessionBus | undefined> {
    const [, kind, path] = address?.match(/unix:(?:[^;]*,)?(path|abstract)=([^,;]+)/) ?? [];
    if (!path) return;
    const bus = new SessionBus(connect((kind === 'abstract' ? '\0' : '') + decodeURIComponent(path)));
    try {
      // The answer to its greeting comes before this one.
      await bus.askDaemon('GetId');
      bus.name = bus.#bus.name;
      return bus;
    } catch {
      bus.close();
    }
  }

  /** The first value of the answer. Fails when the other side refuses, or is silent. */
  async call(message: BusMessage): Promise<unknown> {
    return (await this.callForAll(message))[0];
  }

  async callForAll(message: BusMessage): Promise<readonly unknown[]> {
    const answered = new Promise<readonly unknown[]>((resolve, reject) => {
      this.#bus.invoke({ ...message }, (error, ...values) => (error ? reject(new Error(error.name)) : resolve(values)));
    });
    const answer = await within(ANSWER_MS, Promise.race([answered, this.ended]));
    if (!answer) throw new Error(`${message.member} was not answered`);
    return answer;
  }

  askDaemon(member: string, signature?: string, ...body: unknown[]): Promise<unknown> {
    return this.call({ ...daemon, member, ...(signature && { signature, body }) });
  }

  /** Resolves once the bus passes these signals on. */
  async listen(signal: SignalName, listener: (body: readonly unknown[]) => void): Promise<Ending> {
    const key = this.#bus.mangle(signal);
    this.#bus.signals.on(key, listener);
    const rule = `type='signal',path='${signal.path}',interface='${signal.interface}',member='${signal.member}'`;
    await this.askDaemon('AddMatch', 's', rule);
    return () => void this.#bus.signals.off(key, listener);
  }

  /** Hears when a name gets an owner, or loses it. */
  watchName(name: string, listener: (isOwned: boolean) => void): Promise<Ending> {
    return this.listen({ ...daemon, member: 'NameOwnerChanged' }, ([changed, , owner]) => {
      if (changed === name) listener(owner !== '');
    });
  }

  /** Lets other programs call the object's methods and read its properties. */
  offer(path: string, description: InterfaceDescription, object: object): void {
    this.#bus.exportInterface(object, path, description);
  }

  close(): void {
    this.#socket.destroy();
  }
}

/** A value that the library has read from the bus with its type. */
export function unwrap(variant: unknown): unknown {
  return Array.isArray(variant) && Array.isArray(variant[1]) ? variant[1][0] : undefined;
}
