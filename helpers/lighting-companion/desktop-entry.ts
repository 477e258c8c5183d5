// The lighting companion. It outlives a host that crashes: the room must not go dark with it.
import { join } from 'node:path';
import { parseArgs } from 'node:util';
import { proofOf } from '../../app/runtime/secret.ts';
import { settings } from '../../app/settings.ts';
import { listenOnLoopback } from '../loopback.ts';
import { companionApp } from './app.ts';
import { Companion } from './companion.ts';
import { loadSerialPorts } from './usb/serial-ports.ts';

const { values } = parseArgs({
  options: {
    port: { type: 'string' },
    simulation: { type: 'boolean' },
    'usb-channel-test': { type: 'boolean' },
    'hue-hardware': { type: 'boolean' },
  },
});
const port = Number(values.port ?? settings.lightingPort);

void loadSerialPorts().then(async (serial) => {
  const companion = new Companion({
    folder: join(settings.dataFolder, 'lighting'),
    oscPort: settings.lightingOscPort,
    serial,
    simulation: values.simulation === true,
    bench: values['usb-channel-test'] === true,
    hueHardware: values['hue-hardware'],
  });
  const server = await listenOnLoopback('lighting', port, proofOf(settings.dataFolder), (run) =>
    companionApp(run, companion),
  );

  function shutDown(): void {
    server.close();
    server.closeAllConnections();
    void companion.close().finally(() => process.exit(0));
  }
  process.on('message', shutDown);
  // A host that has taken it over has no channel to say so, and signals. A second signal must not cut the dark frames short.
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, shutDown);
});
