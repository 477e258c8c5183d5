/*
 * Drives the running desktop program against a private sound server and judges it mainly by the
 * level of a 1000 Hz tone, which enters at a desk's input 24 and is measured at the output
 * "Speakers". The tests share one program, one console page and one mixer, and run in order: the
 * plug-in that one of them adds is turned, moved, killed and saved by those after it, so each has
 * to leave the state that the next expects.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import type { Vst3PluginInfo } from '../app/shared/vst3-request.ts';
import { defaultAudioChannel } from '../app/ui/mixer/model/channel.ts';
import { defaultAudioMaster } from '../app/ui/mixer/model/master.ts';
import { defaultSongTrack, type SongArrangement } from '../app/ui/song/model/arrangement.ts';
import { clipOf, noteOf, songOf } from '../app/ui/song/testing/songs.ts';
import { operator } from './desktop.ts';
import type { Page } from './door.ts';
import { desktopForTests } from './fixture.ts';
import { until } from './patience.ts';
import { PluginFolder } from './peers/plugins.ts';
import { openBoothSound, SOUND_RATE, tone } from './peers/sound-server.ts';

const sound = await openBoothSound();
const plugins = await PluginFolder.with('ZamEQ2', 'Test Organ');
afterAll(() => Promise.all([sound.close(), plugins.close()]));

/** dBFS of the tone on input 24. */
const TONE = -12;
/**
 * A level has to be above this to count as sound. Digital zero gives -Infinity, which
 * `steadyLevel` also reports as this number.
 */
const SILENT = -100;
/** Where ZamEQ2's "Master Gain" stands at -6 dB. */
const HALF = 0.25;

const { compressor, limiter } = defaultAudioMaster;
/**
 * With no equaliser, the compressor bypassed and the fader at 1, a strip passes the tone at its
 * own level. `inputIndex` counts from 0, so 23 is the desk's input 24.
 */
const stripOf = (place: number, name: string, inputIndex: number) => {
  const strip = defaultAudioChannel(place, { name, inputIndex, armed: true, mode: 'stereo', fader: 1, eq: [] });
  return { ...strip, compressor: { ...strip.compressor, bypass: true } };
};

/** One note of the plug-in, for two bars. */
function songFor(plugin: Vst3PluginInfo | undefined): SongArrangement {
  // The strip is built again only for its id, by which track and clip find it. Place, name and
  // input have to stay those of the "Organ" strip in `prepare`.
  const { id } = stripOf(2, 'Organ', 0);
  const track = { ...defaultSongTrack('instrument'), plugin: plugin && { ...plugin, bypass: false } };
  const clip = clipOf({ track: id, length: 8, notes: [noteOf('note', 0, 8)] });
  return songOf({ length: 8, loopEnd: 8, tracks: { [id]: track }, clips: [clip] });
}

/**
 * No constant, because the test that quits and starts the program puts the new console page here.
 */
let desk: Page;

const desktop = await desktopForTests({
  async prepare(desktop) {
    await sound.addDesk('Desk', 24);
    // The desk must exist before it is played into. The sine's peak is 10 ** (-12 / 20), about
    // 0.251, and input 24 becomes channel `aux23`, the desk's last.
    sound.play('Desk', tone(1000, 10 ** (TONE / 20)), 24);
    sound.play('Microphone', tone(300, 0.5));
    desktop.connectSound(sound);
    desktop.installPlugins(plugins.path);
    desktop.setHome(desktop.folder);
    await desktop.start();
    await desktop.console.reads('Corvellan Halvane');
    // The song holds the organ's record as a scan returns it, so the program has to be running
    // before the song can be written.
    const scan = `corvellanDesktop.vst3({ op: 'scan', retry: false })`;
    const installed = (await desktop.console.evaluate<{ plugins: Vst3PluginInfo[] }>(scan)).plugins;
    const song = songFor(installed.find(({ instrument }) => instrument));
    // The master leaves levels alone too, with its compressor bypassed and its limiter off.
    // "Piano" and "Organ" take inputs 22 and 1, where nothing is played, so the tone can come only
    // through "Voice".
    await desktop.keep({
      [`corvellan-song-v1:${encodeURIComponent(operator.email)}`]: JSON.stringify(song),
      'corvellan-halvane-audio-channels': [stripOf(0, 'Voice', 23), stripOf(1, 'Piano', 21), stripOf(2, 'Organ', 0)],
      'corvellan-halvane-audio-master': {
        ...{ fader: 1, monitorVolume: 1 },
        ...{ compressor: { ...compressor, bypass: true }, limiter: { ...limiter, enabled: false } },
      },
    });
    await desktop.createAccount();
    desk = desktop.console;
  },
});
const project = join(desktop.folder, 'Desk.corvellan-project');

/** The level of each of the tone's cycles. */
async function levelsFor(seconds: number): Promise<readonly number[]> {
  const [left] = await sound.listen('Speakers', seconds);
  // 48 frames, one whole period of the tone, so each window holds a crest wherever it starts. Half
  // a second gives 500 levels, rounded to whole dB so that they can be compared exactly.
  const cycle = SOUND_RATE / 1000;
  return Array.from({ length: left.length / cycle }, (_, index) =>
    Math.round(20 * Math.log10(Math.max(...left.subarray(index * cycle, (index + 1) * cycle).map(Math.abs)))),
  );
}

/** The lowest level that the tone holds for a while. On a busy machine some blocks are late, and are played dry. */
async function steadyLevel(): Promise<number> {
  const levels = await levelsFor(0.5);
  // Held means 18 cycles in a row, or 18 ms, at the same level. Near the end the slice gets
  // shorter than 18, so no run can start there.
  const isHeld = (level: number, from: number) =>
    levels.slice(from, from + 18).filter((one) => one === level).length === 18;
  // With the plug-in at -6 dB, a stretch that has runs at both -12 and -18 gives -18, the
  // processed sound.
  const held = levels.filter((level, from) => level > SILENT && isHeld(level, from));
  return held.length > 0 ? Math.min(...held) : SILENT;
}

/**
 * Asks again until the level fits, so it also waits for a change to arrive. It passes at the first
 * match and doesn't show that the level stays.
 */
const hears = (db: number) => expect.poll(steadyLevel).toBe(db);
const helpers = () => desktop.processes().filter(({ command }) => /vst3-host|windows-audio|parec|pactl/.test(command));
const pluginHelpers = () => helpers().filter(({ command }) => command.includes('vst3-host'));
/**
 * Finds visible windows only, so a hidden editor gives an empty answer. Words added behind these
 * act on what was found, with `%1` as the first window.
 */
const editor = ['search', '--onlyvisible', '--name', '^ZamEQ2$'];
const editorShows = (shown: boolean) =>
  expect.poll(async () => (await desktop.screens.operate(...editor)) !== '').toBe(shown);

test('input 24 of a desk sounds on the strip that chose it, and on no other', async () => {
  await desk.open('Audio');
  await desk.press('Detect');
  await desk.press('Allow');
  await desk.reads('BROWSER');
  await desk.select('Multitrack input device', 'Desk · Windows shared · 24 ch / 48 kHz');
  await desk.reads('Windows input ready: 24 channels at 48000 Hz');
  await desk.select('Monitor output device', 'Speakers');
  await hears(TONE);
  // The other two strips keep their faders at 1, so the tone would still be heard if it reached
  // either of them.
  await desk.slide('Voice fader', 0);
  await hears(SILENT);
  await desk.slide('Voice fader', 1);
  await hears(TONE);
});

test('a busy console doesn’t hold the desk’s sound up', async () => {
  const loudestWhileBusy = async () => {
    // Not awaited yet: the loop blocks the page for 2.5 s while the sound is listened to. Only the
    // last half second counts, which lies at least a second into the listening.
    const busy = desk.evaluate('for (const end = Date.now() + 2500; Date.now() < end; );');
    const [heard] = await sound.listen('Speakers', 1.5);
    await busy;
    return Math.max(...heard.slice(-SOUND_RATE / 2));
  };
  // The tone's peak is about 0.251, so 0.2 leaves some margin.
  await expect.poll(loudestWhileBusy).toBeGreaterThan(0.2);
});

test('a desk that is pulled is silent, not another device, and comes back by itself', async () => {
  await sound.pull('Desk');
  await desk.reads('Windows input disconnected; mixer receives silence');
  await hears(SILENT);
  // Nothing is pressed in the console after this, so the program has to take the desk back without
  // help.
  await sound.plug('Desk');
  await hears(TONE);
});

/** Where the newest master mix jumps as only the organ does, in seconds. */
function jumpsOfMix(): readonly number[] {
  const files = readdirSync(desktop.folder, { recursive: true, encoding: 'utf8' });
  // Newest means last in the order of names. Without a mix the name `none` makes the reading fail.
  const file = readFileSync(join(desktop.folder, files.sort().findLast((name) => /Mix.*\.wav$/.test(name)) ?? 'none'));
  // Skips the word `data` and the four bytes of its size. The copy gives the samples a buffer of
  // their own that starts at 0, as a `Float32Array` needs an offset divisible by 4.
  const samples = new Float32Array(Uint8Array.from(file.subarray(file.indexOf('data') + 8)).buffer);
  const left = samples.filter((_, place) => place % 2 === 0);
  // From one frame to the next the tone moves by at most 0.251 * 2π * 1000 / 48000, about 0.033,
  // so it never counts as a jump.
  const jumps = [...left.keys()].filter((frame) => Math.abs((left[frame] ?? 0) - (left[frame - 1] ?? 0)) > 0.1);
  return jumps.map((frame) => frame / SOUND_RATE);
}

// "Voice" is turned down first, so that the organ alone is in the mix.
test('an instrument plays its clip whole into the master mix, though the console stops again and again', async () => {
  await desk.slide('Voice fader', 0);
  await desk.press('Recorder');
  let said = '';
  // What the build machine itself holds up is told, and recorded again.
  for (let tries = 1; tries <= 6 && !said.startsWith('Master mix saved'); tries += 1) {
    await desk.press('Record master mix…');
    if (tries === 1) await desk.press('Use this folder');
    // Returns as soon as the timers are set. Each then blocks the page for 100 ms while the
    // recording runs.
    await desk.evaluate(`{
      const hold = () => { for (const end = performance.now() + 100; performance.now() < end; ); };
      for (const at of [1000, 2000, 3000, 4000]) setTimeout(hold, at);
    }`);
    // The tempo field is disabled until the recording is over. Until then this gives `false` and
    // is asked again; afterwards it gives the message shown.
    said = await until('the mix', () =>
      desk.evaluate<string | false>(`!document.querySelector('[aria-label="Song tempo"]').disabled &&
        document.querySelector('[data-song-studio] > :last-child > :first-child').textContent`),
    );
  }
  await desk.press('Close');
  await desk.slide('Voice fader', 1);
  expect(said).toBe('Master mix saved as WAV in the recording folder');
  const jumps = jumpsOfMix();
  // Exactly two jumps, 4 s apart to within 0.0005 s, which is 24 frames. A gap in the note would
  // add jumps, and a lost or late block would shift the second.
  expect(jumps).toEqual([expect.any(Number), expect.closeTo((jumps[0] ?? 0) + 4, 3)]);
});

test('a plug-in is added, turned and heard; its editor hides under a question', async () => {
  await desk.press('Voice effects');
  await desk.fill('Add effect to Voice', 'zameq', 'combobox');
  // Waits until the search has narrowed to one entry, so that Enter takes the right one.
  await desk.reads('1 effects & instruments');
  await desk.key('Enter');
  await editorShows(true);
  await desk.unfold('Effect parameters');
  await desk.slide('Master Gain', HALF);
  await hears(TONE - 6);

  await desk.press('Remove ZamEQ2');
  await editorShows(false);
  // Cancelling keeps the plug-in, which the following tests need.
  await desk.press('Cancel');
  await editorShows(true);
});

test('a busy console doesn’t leave the plug-in out', async () => {
  const wetCycles = async () => {
    const busy = desk.evaluate('for (const end = Date.now() + 2500; Date.now() < end; );');
    const levels = await levelsFor(1.5);
    await busy;
    // Counts single cycles in the last 500 instead of asking for one steady level, since late
    // blocks may be played dry. More than 100 processed ones are enough.
    return levels.slice(-500).filter((level) => level === TONE - 6).length;
  };
  await expect.poll(wetCycles).toBeGreaterThan(100);
});

test('Ctrl+Z takes back what was turned, with the pointer still on the editor', async () => {
  await desktop.screens.operate(...editor, 'mousemove', '--window', '%1', '20', '20');
  await desktop.pressKeys('ctrl+z');
  await desk.reads('Master Gain 0 dB');
  await hears(TONE);
  // Done again, so that the next tests find the gain at -6 dB.
  await desktop.pressKeys('ctrl+shift+z');
  await hears(TONE - 6);
});

test('its editor moves into a window of its own, and back when that is closed', async () => {
  const place = () => desktop.screens.operate(...editor, 'getwindowgeometry');
  const atHome = await place();
  await desk.press('Move to another screen');
  // While the window is between its places the answer may be empty. That counts as unmoved, so the
  // asking goes on.
  await expect.poll(async () => (await place()) || atHome).not.toBe(atHome);
  await desktop.screens.operate(
    ...'search --sync --onlyvisible --name ^Voice.*Effects windowactivate --sync'.split(' '),
  );
  // The key closes whichever window has the focus, so the new one is activated first.
  await desktop.screens.operate('key', 'alt+F4');
  await desk.reads('Move to another screen');
  await editorShows(true);
  await hears(TONE - 6);
});

test('what is turned in the editor while the mixer stands is heard when it starts', async () => {
  await desk.press('Close');
  await desk.press('Stop');
  await hears(SILENT);
  await desk.press('Voice effects');
  await desk.press('ZamEQ2 VST3');
  await editorShows(true);
  await desk.unfold('Effect parameters');
  // Near the left end of its master slider.
  await desktop.screens.operate(...editor, 'mousemove', '--window', '%1', '215', '210', 'click', '1');
  await desk.reads('Master Gain -10.9');
  await desktop.photograph('plugin-editor');
  await desk.press('Close');
  // No plug-in process is left at this point, so the turned gain has to be kept elsewhere until
  // the mixer starts one again.
  await expect.poll(pluginHelpers).toEqual([]);
  await desk.press('Reconnect Input');
  // -12 - 10.9 is -22.9, which rounds to -23.
  await hears(TONE - 11);
  await desktop.pressKeys('ctrl+z');
  await hears(TONE - 6);
});

test('when its process is killed the sound goes on dry, until the plug-in is tried again', async () => {
  // The song's instrument too, which wakes with the mixer.
  await expect.poll(pluginHelpers).toHaveLength(2);
  desktop.kill('plugins');
  // Whichever is told last stands there.
  await desk.reads('VST3 worker stopped; audio bypassed');
  await hears(TONE);
  await desk.press('Tools');
  await desk.reads('2 plugins skipped after a previous failure');
  await desk.press('Retry skipped plugins');

  // The catalogue on disk tells when the retry is over: no entry is marked as failed or still
  // being scanned.
  await expect
    .poll(() => readFileSync(join(desktop.data, 'vst3-catalog.json'), 'utf8'))
    .not.toMatch(/"(failed|scanning)"/);
  await desk.press('Close');
  await desk.press('Voice effects');
  await desk.rightClick('button', 'ZamEQ2 VST3');
  await desk.pick('Reload effect');
  // The level shows that the gain of -6 dB outlived the killed process.
  await hears(TONE - 6);
});

test('no helper outlives the program; the next start and a project bring the plug-in back as it was', async () => {
  await desktop.pressKeys('ctrl+s');
  await desk.fill('File name', project);
  await desk.key('Enter');
  await desk.reads('Project saved to your chosen file');
  await desktop.quit();
  await expect.poll(helpers).toEqual([]);

  await desktop.start();
  desk = desktop.console;
  await hears(TONE - 6);
  await desk.open('Audio');
  await desk.press('Voice effects');
  // Removed first, so that the -18 dB at the end can come only from the project and not from what
  // the program itself had kept.
  await desk.press('Remove ZamEQ2');
  await desk.press('Yes, delete');
  await hears(TONE);
  desktop.launch(project);
  await desk.press('Don’t Save');
  await hears(TONE - 6);
});

test('no helper outlives a host that is killed; with the next one the desk is back, and its plug-in', async () => {
  // Noted before the kill, because the next host starts helpers of its own. Only the old ones have
  // to be gone.
  const before = helpers().map(({ pid }) => pid);
  desktop.kill('host');
  await expect.poll(() => helpers().filter(({ pid }) => before.includes(pid))).toEqual([]);
  await hears(TONE - 6);
});
