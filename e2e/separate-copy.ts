import { existsSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { CHANNELS_KEY } from '../app/ui/outputs/model/channels.ts';
import { PLAYLIST_KEY } from '../app/ui/queue/model/stored-playlists.ts';
import { Desktop, pictures } from './desktop.ts';
import { longerService } from './longer-service.ts';
import { SYSTEM_PLUGINS } from './peers/plugins.ts';
import { openBoothSound, speech } from './peers/sound-server.ts';

const LOOK_MS = 2000;

const screens = [
  { width: 1600, height: 1000 },
  { width: 1280, height: 720 },
  { width: 1280, height: 720 },
];

/** Opens a copy with two projectors, a microphone, a desk, plug-ins and a whole service, and photographs its screens until it is closed. */
export async function openSeparateCopy(name: string): Promise<void> {
  const folder = join(tmpdir(), `corvellan-${name}`);
  const isNew = !existsSync(join(folder, 'data'));
  const desktop = await Desktop.open(folder, screens);
  const { viewerSocket, env } = desktop.screens;
  const sound = await openBoothSound();
  sound.play('Microphone', speech);
  await sound.addDesk('Desk', 24);
  sound.play('Desk', speech, 24);
  desktop.connectSound(sound);
  desktop.installPlugins(SYSTEM_PLUGINS);
  const closing = new AbortController();
  for (const ending of ['SIGINT', 'SIGTERM'] as const) process.on(ending, () => closing.abort());

  try {
    await desktop.start();
    if (isNew) {
      await desktop.keep({
        [PLAYLIST_KEY]: [longerService],
        [CHANNELS_KEY]: desktop.channelsOn({ 'output-projection': 2 }),
      });
      await desktop.createAccount();
    } else if (!(await desktop.isSignedIn())) {
      await desktop.signIn();
    }
    await desktop.sendProgram();
    await desktop.openOutput('Projection output', 'stage');
    console.log(`Pictures of its screens, taken anew every two seconds: ${pictures}/${name}-*.png`);
    console.log(`To operate it: vncviewer ${viewerSocket}, or xdotool with DISPLAY=${env.DISPLAY}. Ctrl+C ends it.`);
    console.log(`Its sound: PULSE_SERVER=${sound.env.PULSE_SERVER} parec -d Headphones.monitor | pacat`);
    while (!closing.signal.aborted && desktop.isRunning) {
      // Ctrl+C ends a camera too.
      await desktop.photograph(name).catch((error) => closing.signal.aborted || Promise.reject(error));
      await wait(LOOK_MS, undefined, closing).catch(() => {});
    }
  } finally {
    await desktop.close();
    await sound.close();
  }
}
