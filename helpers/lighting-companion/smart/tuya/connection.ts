import TuyaDevice from 'tuyapi/index.js';
import type { TuyaProtocol } from '../../../../app/shared/lighting/smart-lights.ts';
import { cutOff } from '../http.ts';

export type BulbAccess = {
  readonly id: string;
  readonly ip: string;
  readonly key: string;
  readonly version: TuyaProtocol;
};

/** The library's device, good for one connection. Left to itself it connects again, and delivers what had failed. */
export class Connection extends TuyaDevice {
  #spent = false;

  constructor(access: BulbAccess) {
    super({ ...access, issueGetOnConnect: false });
    // Its errors quote packets, so they go nowhere. Whoever waits for an answer has a deadline.
    this.on('error', () => {});
  }

  override connect(): Promise<boolean> {
    if (this.#spent && !this.isConnected()) return Promise.reject(new Error('Disconnected'));
    this.#spent = true;
    return super.connect();
  }

  /** Also in the middle of the handshake, where the library's own does nothing. */
  override disconnect(): void {
    this.#spent = true;
    if (this.client) cutOff(this.client);
    super.disconnect();
  }

  /** It throws at a handshake under another key, inside the socket's listener: that would end the companion, and DMX. */
  protected override _packetHandler(packet: unknown): void {
    try {
      super._packetHandler(packet);
    } catch {
      this.disconnect();
    }
  }
}
