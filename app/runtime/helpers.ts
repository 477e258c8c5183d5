import type { Loose } from '../shared/record.ts';

export type HelperKey = 'encoder' | 'lighting' | 'service';

/** A program outside this one that answers over HTTP on this computer. */
export type Helper = {
  readonly port: number;
  /** Where it is probed. */
  readonly path: string;
  readonly isHealthy: (body: Loose) => boolean;
  /** Inside the runtime folder. */
  readonly program: string;
  readonly args: readonly string[];
};

export type RuntimeOptions = {
  readonly servicePort: number;
  readonly encoderPort: number;
  readonly lightingPort: number;
  /** The lighting companion drives no real light. */
  readonly simulation?: boolean;
  /** It may speak to a Hue bridge. */
  readonly hueHardware?: boolean;
  /** The service is neither started nor asked. */
  readonly withoutService?: boolean;
  /** It tests single channels, and sends no show. */
  readonly usbChannelTest?: boolean;
};

const SHORTEST_TOKEN = 32;

/** In the order in which they are stopped. */
export function helperTable(options: RuntimeOptions): Readonly<Record<HelperKey, Helper>> {
  const { servicePort, encoderPort, lightingPort, simulation, usbChannelTest, hueHardware } = options;
  return {
    encoder: {
      port: encoderPort,
      path: '/health',
      isHealthy: ({ ok, encoderVersion }) => ok === true && typeof encoderVersion === 'string',
      program: 'encoder/corvellan-audio-bridge.exe',
      args: ['--port', String(encoderPort)],
    },
    lighting: {
      port: lightingPort,
      path: '/discovery',
      isHealthy: ({ version, url, token }) =>
        version === 1 &&
        url === `http://127.0.0.1:${lightingPort}` &&
        typeof token === 'string' &&
        token.length >= SHORTEST_TOKEN,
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
      port: servicePort,
      path: '/api/settings',
      isHealthy: ({ version }) => typeof version === 'string',
      program: 'service/service.js',
      // It reads its port from the settings; this tells a later host which one that was.
      args: ['--port', String(servicePort)],
    },
  };
}
