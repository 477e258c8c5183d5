import { ORIGIN } from '../origin/asset-router.ts';
import type { Fetch } from '../origin/request-forwarder.ts';
import { isSealed, type PageHelper } from '../shared/helper-door.ts';
import { asRecord, type Loose } from '../shared/record.ts';
import { findHelper } from './helper-greeting.ts';
import type { Proof } from './secret.ts';

export type HelperKey = 'encoder' | 'lighting' | 'service';

/** A program outside this one that answers over HTTP on this computer. */
export type Helper = {
  /** Whether ours answers as it should. Fails when nobody does, or somebody else. */
  readonly isWell: () => Promise<boolean>;
  /** Inside the runtime folder. */
  readonly program: string;
  readonly args: readonly string[];
};

export type RuntimeOptions = {
  readonly servicePort: number;
  readonly encoderPort: number;
  readonly lightingPort: number;
  /** The way to the service. Absent: it is neither started nor asked. */
  readonly service?: Fetch;
  /** The lighting companion drives no real light. */
  readonly simulation?: boolean;
  /** It may speak to a Hue bridge. */
  readonly hueHardware?: boolean;
  /** It tests single channels, and sends no show. */
  readonly usbChannelTest?: boolean;
};

const SHORTEST_TOKEN = 32;
const PROBE_MS = 1200;

/** In the order in which they are stopped. */
export function helperTable(options: RuntimeOptions, prove: Proof): Readonly<Record<HelperKey, Helper>> {
  const { servicePort, encoderPort, lightingPort, simulation, usbChannelTest, hueHardware, service } = options;

  async function ask(name: PageHelper, port: number, path: string): Promise<Loose> {
    const door = await findHelper(name, port, prove);
    if (!door) return {};
    const response = await fetch(door.address + path, {
      headers: { Origin: ORIGIN, 'X-Corvellan-Discovery': '1', Authorization: `Bearer ${door.key}` },
      redirect: 'error',
      signal: AbortSignal.timeout(PROBE_MS),
    });
    return response.ok && isSealed(response, door.seal) ? asRecord(await response.json()) : {};
  }

  return {
    encoder: {
      async isWell() {
        const { ok, encoderVersion } = await ask('encoder', encoderPort, '/health');
        return ok === true && typeof encoderVersion === 'string';
      },
      program: 'encoder/corvellan-audio-bridge.exe',
      args: ['--port', String(encoderPort)],
    },
    lighting: {
      async isWell() {
        const { version, token } = await ask('lighting', lightingPort, '/discovery');
        return version === 1 && typeof token === 'string' && token.length >= SHORTEST_TOKEN;
      },
      program: 'lighting/desktop-entry.js',
      args: [
        '--port',
        String(lightingPort),
        ...(simulation ? ['--simulation'] : []),
        ...(usbChannelTest ? ['--usb-channel-test'] : []),
        ...(hueHardware ? ['--hue-hardware'] : []),
      ],
    },
    service: {
      async isWell() {
        const request = new Request(`${ORIGIN}/api/settings`, { signal: AbortSignal.timeout(PROBE_MS) });
        const response = await service?.(request, request.headers);
        return typeof asRecord(await response?.json()).version === 'string';
      },
      program: 'service/service.js',
      // It reads its port from the settings; this tells a later host which one that was.
      args: ['--port', String(servicePort)],
    },
  };
}
