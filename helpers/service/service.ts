import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { settings } from '../../app/settings.ts';
import { startService } from './server.ts';

const { servicePort: port } = settings;
const portProblems: Readonly<Record<string, string>> = {
  EADDRINUSE: `Port ${port} is in use. Choose another one, for example: PORT=${port + 1}`,
  ERR_SOCKET_BAD_PORT: 'PORT must be a number from 0 to 65535.',
};

const service = await startService({
  data: join(settings.dataFolder, 'service'),
  ui: fileURLToPath(new URL('../../ui', import.meta.url)),
  packs: fileURLToPath(new URL('../../background-packs', import.meta.url)),
  port,
  reach: settings,
}).catch((error: NodeJS.ErrnoException) => {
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
