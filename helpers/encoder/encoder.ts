// The encoder bridge. It outlives a host that crashes: a stream must not end with it.
import { parseArgs } from 'node:util';
import { settings } from '../../app/settings.ts';
import { listenOnLoopback } from '../loopback.ts';
import { encoderApp } from './app.ts';

const { values } = parseArgs({ options: { port: { type: 'string' } } });
const port = Number(values.port ?? settings.encoderPort);

listenOnLoopback(encoderApp(port), port);
