// Scans one module, or runs one chain of plug-ins, for as long as its standard input is open. All its threads begin here.
import { constants } from 'node:os';
import { isMainThread, MessageChannel, Worker, workerData } from 'node:worker_threads';
import { runAudioThread } from './audio/audio-thread.ts';
import { libc } from './libc.ts';
import { runMainThread } from './main-thread.ts';
import { runNewsThread } from './news-thread.ts';
import type { AudioThreadData } from './protocol.ts';

const SIGNAL_AT_PARENT_DEATH = 1;

if (isMainThread) {
  // A plug-in that hangs in a block keeps the end of the pipe from being seen.
  libc.prctl(SIGNAL_AT_PARENT_DEATH, constants.signals.SIGKILL);
  // Plug-ins print. The protocol gets a descriptor that they don't know.
  const outlet = { descriptor: libc.dup(1), lock: new Int32Array(new SharedArrayBuffer(4)) };
  libc.dup2(2, 1);
  const { port1, port2 } = new MessageChannel();
  new Worker(__filename, {
    workerData: { outlet, port: port2 } satisfies AudioThreadData,
    transferList: [port2],
    // What a block leaves behind is small, and soon cleared.
    resourceLimits: { maxYoungGenerationSizeMb: 4 },
  });
  runMainThread(outlet, port1);
} else if ('handlers' in workerData) {
  runNewsThread(workerData);
} else {
  try {
    runAudioThread(workerData);
    libc.exit(0);
  } finally {
    libc.exit(1);
  }
}
