// The encoder bridge. It outlives a host that crashes: a stream must not end with it.
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { parseArgs } from 'node:util';
import { proofOf } from '../../app/runtime/secret.ts';
import { settings } from '../../app/settings.ts';
import { type HelperRun, listenOnLoopback } from '../loopback.ts';
import { encoderApp } from './app.ts';
import { recordingFinisher } from './finish-recording.ts';
import { Outputs } from './outputs.ts';

const { values } = parseArgs({ options: { port: { type: 'string' } } });
const port = Number(values.port ?? settings.encoderPort);

const outputs = new Outputs({
  ffmpeg: settings.ffmpegPath,
  trustedCertificates: settings.rtmpsCertificates,
  idleMs: 30_000,
  flushMs: 2500,
  // The console waits ten seconds for an answer, and the first slice has to be read too.
  callMs: 7000,
});
const unfinished = join(settings.dataFolder, 'Unfinished recordings');
const finisher = recordingFinisher(settings.ffmpegPath, unfinished);
const app = (run: HelperRun) => encoderApp(run, outputs, finisher);
void listenOnLoopback('encoder', port, proofOf(settings.dataFolder), app).then((server) => {
  // A recording of hours takes longer than Node lets a request take.
  server.requestTimeout = 0;
  // Left behind by a helper that was killed.
  rmSync(unfinished, { recursive: true, force: true });
});

// A helper that is killed runs neither: its ffmpegs then end with their input.
process.on('exit', () => outputs.killAll());
// The host has only one message for it.
for (const ending of ['SIGINT', 'SIGTERM', 'message'] as const) {
  process.once(ending, () => outputs.stopAll().then(() => process.exit(0)));
}
