import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { settings } from '../../app/settings.ts';
import { startService } from './server.ts';

const service = await startService({
  data: join(settings.dataFolder, 'service'),
  ui: fileURLToPath(new URL('../../ui', import.meta.url)),
  port: settings.servicePort,
  openToNetwork: settings.networkAddress !== '',
}).catch((error: NodeJS.ErrnoException) => {
  if (error.code !== 'EADDRINUSE') throw error;
  console.error(
    `Port ${settings.servicePort} is in use. Choose another one, for example: PORT=${settings.servicePort + 1}`,
  );
  process.exit(1);
});

console.log(`Corvellan Halvane: ${service.address}`);
if (settings.networkAddress) console.log(`For other devices: ${settings.networkAddress}`);

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => service.close().then(() => process.exit(0)));
}
