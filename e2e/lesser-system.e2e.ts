import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { desktopForTests } from './fixture.ts';
import { Film } from './peers/film.ts';
import { RtmpServer } from './peers/rtmp-server.ts';
import { openBoothSound } from './peers/sound-server.ts';
import { difference, STREAM_KEY, storedDestinations } from './stream-booth.ts';

const [sound, server] = await Promise.all([openBoothSound(), RtmpServer.open()]);
afterAll(async () => void (await Promise.all([sound.close(), server.close()])));

/** Linux without what Windows and macOS lack too. */
const desktop = await desktopForTests({
  async prepare(desktop) {
    desktop.takeAway('xdotool', 'xrandr', 'xdg-open', 'diatheke', 'pactl', 'parec', 'setpriv', 'udevadm');
    // The browser finds the microphone without those tools.
    desktop.connectSound(sound);
    await desktop.start();
    await desktop.keep({
      ...storedDestinations({ Hall: server }),
      'corvellan-halvane-live-background': { params: { speed: 0 } },
    });
    await desktop.createAccount();
  },
});

test('a song gets to the projector', async () => {
  await desktop.choose('Blessed Assurance');
  await desktop.take();
  await desktop.sendProgram();
  await desktop.projector.reads('Perfect submission, perfect delight,');
  await desktop.photograph('lesser-system');
  await expect.poll(() => desktop.disturbances()).toBe(0);
});

test('what such a system can’t do says so in a sentence', async () => {
  const { console } = desktop;
  await console.open('Library');
  await console.fill('Bible reference', 'jn 3:35');
  await console.key('Enter');
  await console.reads('No Bible text is installed on this computer');
  await console.open('Audio');
  await console.press('Detect');
  await console.press('Allow');
  await console.reads('On this computer each gives two channels at most');
});

test('the stream starts, and follows Program while the console is closed', async () => {
  const { console } = desktop;
  await console.open('Streaming');
  await console.press('Go Live');
  await console.reads('Sending Program');
  await desktop.photograph('lesser-system-live');
  await desktop.closeConsole();
  await console.press('Hide window');
  await console.open('Live');
  await desktop.choose('Psalm 23:1-3');
  await desktop.take();
  await desktop.projector.reads('Yahweh is my shepherd');
  const projected = new Film(join(desktop.folder, 'projected.png'));
  // Behind new words the ground steps back for a while yet.
  const isOff = async () => {
    await desktop.projector.capture(projected.file);
    const [meant] = await projected.pictures(96, 54);
    const seen = (await server.received(STREAM_KEY).pictures(96, 54)).at(-1);
    return meant && seen ? difference(meant, seen) : 255;
  };
  await expect.poll(isOff).toBeLessThan(3);
});
