import { chmodSync, existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Namespace } from './network.ts';
import { Peer } from './peer.ts';

const NOBODY = 65_534;
const unwantedPlugins =
  `dummy espnet ftdidmx gpio karate kinet milinst opendmx openpixelcontrol osc pathport renard sandnet
  shownet spi spidmx stageprofi uartdmx usbdmx usbserial nanoleaf`.split(/\s+/);

const devices = { sacn: /Device (\d+): E1\.31/, artnet: /Device (\d+): Art-?Net/ };

/** The Open Lighting Architecture's daemon, as a node that receives sACN and Art-Net. Its ports are fixed. */
export class Olad {
  readonly #space: Namespace;
  readonly #daemon = new Peer('olad');
  readonly #recorders = new Map<number, Peer>();
  readonly #portsUsed = { sacn: 0, artnet: 0 };

  private constructor(space: Namespace) {
    this.#space = space;
  }

  static async open(space: Namespace): Promise<Olad> {
    const olad = new Olad(space);
    const { folder } = olad.#daemon;
    chmodSync(folder, 0o777);
    for (const plugin of unwantedPlugins) writeFileSync(join(folder, `ola-${plugin}.conf`), 'enabled = false\n');
    await olad.#daemon.start(space.enter(['olad', '-c', folder, '--no-http', '--no-register-with-dns-sd'], NOBODY), {
      // Asked before it listens, its tools would start a daemon of their own.
      isReady: async () =>
        (await space.run('ss', '-Htln')).includes(':9010') &&
        (await space.run('ola_dev_info').then((list) => Object.values(devices).every((device) => device.test(list)))),
    });
    return olad;
  }

  /** From now on it records this universe. For Art-Net that is the port address, up to 15. */
  async listen(protocol: keyof typeof devices, universe: number): Promise<void> {
    const [, device = ''] = (await this.#space.run('ola_dev_info')).match(devices[protocol]) ?? [];
    const port = String(this.#portsUsed[protocol]++);
    await this.#space.run('ola_patch', '-d', device, '-p', port, '-i', '-u', String(universe));
    const recorder = new Peer('ola-recorder');
    this.#recorders.set(universe, recorder);
    await recorder.start(this.#space.enter(['ola_recorder', '-r', 'frames', '-u', String(universe)]), {
      isReady: () => existsSync(join(recorder.folder, 'frames')),
    });
  }

  /** All that it has heard of a universe, oldest first. */
  frames(universe: number): number[][] {
    return framesIn(this.#recording(universe));
  }

  /** Its newest frame, which in a long recording is read much sooner than all of them. */
  last(universe: number): number[] | undefined {
    return framesIn(this.#recording(universe).slice(-3 * LONGEST_FRAME)).at(-1);
  }

  /** How long it waited for each frame but the first, in milliseconds. */
  pauses(universe: number): readonly number[] {
    return [...this.#recording(universe).matchAll(/^(\d+)\n/gm)].map(([, pause]) => Number(pause));
  }

  #recording(universe: number): string {
    return readFileSync(join(this.#recorders.get(universe)?.folder ?? '', 'frames'), 'utf8');
  }

  async close(): Promise<void> {
    await Promise.all([...this.#recorders.values()].map((recorder) => recorder.close()));
    await this.#daemon.close();
  }
}

/** In letters: 512 slots, each with its comma. */
const LONGEST_FRAME = 512 * 4 + 8;

const framesIn = (recording: string): number[][] =>
  [...recording.matchAll(/^\d+ ([\d,]+)\n/gm)].map(([, slots = '']) => slots.split(',').map(Number));
