// The lighting companion. It outlives a host that crashes: the room must not go dark with it.
import { parseArgs } from 'node:util';
import { settings } from '../../app/settings.ts';
import { listenOnLoopback } from '../loopback.ts';
import { companionApp } from './app.ts';

const { values } = parseArgs({ options: { port: { type: 'string' }, simulation: { type: 'boolean' } } });
const port = Number(values.port ?? settings.lightingPort);

const server = listenOnLoopback(companionApp(port), port);

function shutDown(): void {
  server.close(() => process.exit(0));
  server.closeAllConnections();
}
process.on('message', (message) => message === 'shutdown' && shutDown());
// A host that has taken it over has no channel to say so.
for (const signal of ['SIGINT', 'SIGTERM'] as const) process.once(signal, shutDown);
