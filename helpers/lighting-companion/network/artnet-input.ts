import type { ArtNetInputStatus, ArtNetNode } from '../../../app/shared/lighting/companion-status.ts';
import { refuseUnless } from '../../../app/shared/refusal.ts';
import { Alarm } from '../../../app/shared/waiting.ts';
import { ARTNET_PORT, artPollPacket, readArtPollReply, readArtTimecode } from './artnet.ts';
import { bindSocket, codeOf, isLoopback, Listener, LOOPBACK_BROADCAST, ownAddresses } from './sockets.ts';

/** A node may take this long to answer a poll. */
const SCAN_MS = 3000;
const LOSS_MS = 1200;
const MOST_NODES = 64;

/**
 * Hears the nodes and the timecode of programs on this computer. Whoever binds Art-Net's port swallows what is sent to
 * 127.0.0.1 for another program, so it is held only during a scan and while timecode is monitored.
 */
export class ArtNetInput {
  readonly #simulation: boolean;
  readonly #listener = new Listener(async () => {
    const socket = await bindSocket('0.0.0.0', ARTNET_PORT, { shared: true });
    return socket.on('message', (packet, { address }) => this.#hear(packet, address));
  });
  readonly #nodes = new Map<string, ArtNetNode>();
  readonly #scan = new Alarm();
  #scanError: string | undefined;
  #monitoring = false;
  #timecode: ReturnType<typeof readArtTimecode>;
  #timecodeAt = 0;
  #timecodeError: string | undefined;

  constructor(simulation: boolean) {
    this.#simulation = simulation;
  }

  holdsPort(port: number): boolean {
    return port === ARTNET_PORT && this.#listener.socket !== undefined;
  }

  status(): ArtNetInputStatus {
    return {
      artnetNodes: [...this.#nodes.values()],
      artnetDiscoveryBusy: this.#scan.isSet,
      artnetDiscoveryError: this.#scanError,
      artTimecodeEnabled: this.#monitoring,
      artTimecodePort: ARTNET_PORT,
      artTimecode: this.#timecode && { ...this.#timecode, locked: performance.now() - this.#timecodeAt < LOSS_MS },
      artTimecodeError: this.#timecodeError,
    };
  }

  async monitorTimecode(enabled: boolean): Promise<void> {
    this.#monitoring = enabled;
    this.#timecode = undefined;
    this.#timecodeError = await this.#holdPort();
    if (this.#timecodeError) this.#monitoring = false;
  }

  async discover(): Promise<void> {
    refuseUnless(!this.#simulation, 'This companion runs as a simulation and sends nothing.');
    if (this.#scan.isSet) return;
    this.#nodes.clear();
    this.#scan.set(SCAN_MS, () => void this.#endScan());
    this.#scanError = await this.#holdPort();
    if (this.#scanError) return this.#endScan();
    this.#listener.socket?.send(artPollPacket(), ARTNET_PORT, LOOPBACK_BROADCAST, (problem) => {
      if (problem) this.#scanError = `the poll could not be sent (${codeOf(problem)})`;
    });
  }

  async close(): Promise<void> {
    await Promise.all([this.#endScan(), this.monitorTimecode(false)]);
  }

  async #endScan(): Promise<void> {
    this.#scan.stop();
    await this.#holdPort();
  }

  /** Gives the reason when it can't. */
  #holdPort(): Promise<string | undefined> {
    return this.#listener.listen(this.#monitoring || this.#scan.isSet).then(
      () => undefined,
      (problem) => `port ${ARTNET_PORT} can’t be shared (${codeOf(problem)})`,
    );
  }

  #hear(packet: Buffer, sender: string): void {
    const node = this.#scan.isSet && readArtPollReply(packet);
    const timecode = this.#monitoring && readArtTimecode(packet);
    if (!(node || timecode) || !(isLoopback(sender) || ownAddresses().includes(sender))) return;
    // A node with more than four ports answers several times.
    if (node && this.#nodes.size < MOST_NODES) this.#nodes.set(JSON.stringify(node), node);
    if (timecode) [this.#timecode, this.#timecodeAt] = [timecode, performance.now()];
  }
}
