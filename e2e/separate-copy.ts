/*
 * Runs a lasting copy of the program on a virtual desktop with three screens, along with a sound
 * server, a stream server and a lighting node for it to talk to. The first start fills the copy
 * with stored data and an account; later ones find its data folder and sign in if need be. After
 * that either the given function works with the desktop, or a loop takes pictures and writes down
 * the light levels until a signal comes or the program ends. Either way everything is closed at
 * the end.
 */
import { createHash } from 'node:crypto';
import { existsSync, rmSync, writeFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { dataHome } from '../app/data-home.ts';
import { CHANNELS_KEY } from '../app/ui/outputs/model/channels.ts';
import { Desktop, operator, pictures } from './desktop.ts';
import { openDmxNode } from './peers/dmx-node.ts';
import { SYSTEM_PLUGINS } from './peers/plugins.ts';
import { RtmpServer } from './peers/rtmp-server.ts';
import { openBoothSound, speech } from './peers/sound-server.ts';
import { bandWithSpeech } from './ready-sunday/band.ts';
import { patchLights, UNIVERSE } from './ready-sunday/own-folder.ts';
import { takePictures } from './ready-sunday/pictures.ts';
import { rig } from './ready-sunday/rig.ts';
import { readySunday } from './ready-sunday/stored.ts';
import { STREAM_KEY, storedDestinations } from './stream-booth.ts';

const LOOK_MS = 2000;
const LIGHTS_MS = 250;

const screens = [
  { width: 1600, height: 1000 },
  { width: 1280, height: 720 },
  { width: 1280, height: 720 },
];

/** Where the copy's own peers stand on the loopback, at every start. */
function addressOf(name: string): string {
  const [third = 0, fourth = 0] = createHash('sha256').update(name).digest();
  return `127.19.${third}.${1 + (fourth % 254)}`;
}

/** A line for each light, with the levels that it hears. */
function describeLights(levels: readonly number[]): string {
  const lines = rig.fixtures.map(({ name, address, profileId }) => {
    // A light whose profile isn't found counts as one channel.
    const { footprint = 1 } = rig.profiles.find(({ id }) => id === profileId) ?? {};
    // Addresses count from 1 and the levels from 0: address 10 with a footprint of 3 takes the
    // levels 9, 10 and 11.
    const heard = levels.slice(address - 1, address - 1 + footprint);
    return `${name.padEnd(12)} ${String(address).padStart(3)}:  ${heard.map((level) => String(level).padStart(3)).join(' ')}`;
  });
  return `${lines.join('\n')}\n`;
}

/** A short name: sockets lie deep in it. */
const folderOf = (name: string) => join(dataHome(process, homedir()), `corvellan-try-${name}`);

/** Keeps the pictures of the README, from a copy that nobody has played with. */
export async function renewPictures(): Promise<void> {
  const name = 'pictures';
  const remove = () => rmSync(folderOf(name), { recursive: true, force: true, maxRetries: 3 });
  // Leftovers of a run that was cut short would make the copy count as an old one, and it would
  // not be filled anew.
  remove();
  await openSeparateCopy(name, takePictures).finally(remove);
}

/**
 * Opens a copy on a desktop of its own, with all that a Sunday needs, and shows what leaves it until it is closed.
 * `use`: what is done with it instead.
 */
export async function openSeparateCopy(name: string, use?: (desktop: Desktop) => Promise<void>): Promise<void> {
  const folder = folderOf(name);
  const address = addressOf(name);
  // Asked before the desktop opens on this folder, so that nothing made by the opening can pass
  // for an earlier start.
  const isNew = !existsSync(join(folder, 'data'));
  const desktop = await Desktop.open(folder, screens);
  const { viewerSocket, env } = desktop.screens;
  const [sound, platform, node] = await Promise.all([
    openBoothSound(),
    RtmpServer.openAt(address),
    openDmxNode(address),
  ]);
  sound.play('Microphone', speech);
  await sound.addDesk('Desk', 8);
  sound.play('Desk', bandWithSpeech(folder), 1, 2, 3, 4, 5, 6, 7);
  desktop.connectSound(sound);
  desktop.installPlugins(SYSTEM_PLUGINS);
  let watching: NodeJS.Timeout | undefined;
  const closing = new AbortController();
  // With a handler the signal no longer ends Node at once, and the `finally` below gets to close
  // everything.
  for (const ending of ['SIGINT', 'SIGTERM'] as const) process.on(ending, () => closing.abort());

  try {
    // Written before the start, while the program isn't running yet.
    if (isNew) patchLights(desktop.data, address);
    writeFileSync(join(desktop.data, 'permissions.json'), '{"midi":true,"media:audio":true}');
    await desktop.start();
    if (isNew) {
      await desktop.keep({
        ...readySunday(operator.email),
        ...storedDestinations({ Online: platform }),
        [CHANNELS_KEY]: desktop.channelsOn({ 'output-projection': 2 }),
      });
      await desktop.createAccount();
      await listen(desktop);
    } else {
      if (!(await desktop.isSignedIn())) await desktop.signIn();
      await desktop.console.open('Live');
    }
    await desktop.sendProgram();
    await desktop.openOutput('Projection output', 'stage');
    // `await` matters here: with a bare `return` the `finally` would close the desktop while `use`
    // is still at work.
    if (use) return await use(desktop);

    const lights = join(folder, 'lights.txt');
    watching = setInterval(() => writeFileSync(lights, describeLights(node.levels(UNIVERSE))), LIGHTS_MS);
    console.log(`
To operate it        vncviewer ${viewerSocket}    (or xdotool with DISPLAY=${env.DISPLAY})
Its screens          ${pictures}/${name}-*.png, taken anew every two seconds
The headphones       PULSE_SERVER=${sound.env.PULSE_SERVER} parec -d Headphones.monitor | pacat
The stream           press Go Live in Streaming, then: ffplay ${platform.url}/${STREAM_KEY}
The lights           watch -tn.5 cat ${lights}
${operator.email}, ${operator.password}. Ctrl+C ends it, and the next start goes on from there.`);
    // Also ends when the program is no longer running, without any signal.
    while (!closing.signal.aborted && desktop.isRunning) {
      // Ctrl+C ends a camera too.
      await desktop.photograph(name).catch((error) => closing.signal.aborted || Promise.reject(error));
      // `closing` serves as the options, since it has a `signal`. An abort cuts the pause short;
      // its rejection is swallowed and the loop's condition does the rest.
      await wait(LOOK_MS, undefined, closing).catch(() => {});
    }
  } finally {
    // Stopped first, because it reads the node and writes into the folder. It may still be
    // undefined, which `clearInterval` accepts. The program closes before the peers that it talks
    // to.
    clearInterval(watching);
    await desktop.close();
    await Promise.all([sound.close(), platform.close()]);
    node.close();
  }
}

/** The desk sounds in the mixer, and the mixer in the headphones. */
async function listen({ console }: Desktop): Promise<void> {
  await console.open('Audio');
  await console.press('Detect');
  await console.reads('BROWSER');
  await console.select('Multitrack input device', 'Desk · Windows shared');
  await console.reads('Windows input ready');
  await console.select('Monitor output device', 'Headphones');
  // A later start opens Live as well, so both ways go on from the same view.
  await console.open('Live');
}
