import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { portsFrom } from '../../app/runtime/helper-greeting.ts';
import { hostLine, proofOf } from '../../app/runtime/secret.ts';
import { settings } from '../../app/settings.ts';
import { startService } from './server.ts';

const { servicePort, dataFolder, encoderPort, lightingPort } = settings;
const portProblems: Readonly<Record<string, string>> = {
  EADDRINUSE: `Port ${servicePort} is in use. Choose another one, for example: PORT=${servicePort + 1}`,
  ERR_SOCKET_BAD_PORT: 'PORT must be a number from 0 to 65535.',
};

const start = (port: number) =>
  startService({
    data: join(dataFolder, 'service'),
    ui: fileURLToPath(new URL('../../ui', import.meta.url)),
    packs: fileURLToPath(new URL('../../background-packs', import.meta.url)),
    port,
    hostLine: hostLine(dataFolder),
    helpers: { prove: proofOf(dataFolder), ports: { encoder: encoderPort, lighting: lightingPort } },
    reach: settings,
  });

/** The desktop program needs no port of it, and another person may have left theirs open. */
async function startElsewhere(): Promise<Awaited<ReturnType<typeof start>>> {
  // Encoder and lights know the console at the next ports, and nowhere else.
  let service: Awaited<ReturnType<typeof start>> | undefined;
  for (const port of portsFrom(servicePort).slice(1)) service ??= await start(port).catch(() => undefined);
  service ??= await start(0);
  console.error(
    `Port ${servicePort} belongs to another program. Browsers and receivers find this Corvellan at ${service.address}`,
  );
  return service;
}

const service = await start(servicePort)
  .catch((error: NodeJS.ErrnoException) => {
    if (process.connected && error.code === 'EADDRINUSE') return startElsewhere();
    throw error;
  })
  .catch((error: NodeJS.ErrnoException) => {
    const problem = portProblems[error.code ?? ''];
    if (!problem) throw error;
    console.error(problem);
    process.exit(1);
  });

console.log(`Corvellan Halvane: ${service.address}`);
if (settings.networkAddress) console.log(`For other devices: ${settings.networkAddress}`);

// The host has only one message for it.
for (const ending of ['SIGINT', 'SIGTERM', 'message'] as const) {
  process.once(ending, () => service.close().then(() => process.exit(0)));
}
