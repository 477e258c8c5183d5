import { execFileSync } from 'node:child_process';
import { readFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { afterAll, expect, test } from 'vitest';
import { defaultAudioChannel } from '../app/ui/mixer/model/channel.ts';
import { desktopForTests } from './fixture.ts';
import { openBoothSound, SOUND_RATE } from './peers/sound-server.ts';
import { lastTakeFolder, openRecorder, PROJECT, showTakes } from './take-booth.ts';

const sound = await openBoothSound();
afterAll(() => sound.close());

const twoTones = ['-f', 'lavfi', '-i', `aevalsrc=0.25*sin(2*PI*440*t)|0.1*sin(2*PI*3000*t):s=${SOUND_RATE}`];
const files = ['001-Voice.wav', '002-Piano.wav', '003-Master Mix.wav'];

const desktop = await desktopForTests({
  async prepare(desktop) {
    sound.play('Microphone', twoTones);
    desktop.connectSound(sound);
    await desktop.start();
    await desktop.keep({
      'corvellan-halvane-audio-channels': ['Voice', 'Piano'].map((name, inputIndex) => {
        const channel = defaultAudioChannel(inputIndex, { name, inputIndex, mode: 'mono', armed: true, eq: [] });
        return { ...channel, compressor: { ...channel.compressor, bypass: true } };
      }),
    });
    await desktop.createAccount();
    await openRecorder(desktop);
  },
});

const pathOf = (file: string) => join(lastTakeFolder(desktop), file);
const manifest = () => JSON.parse(readFileSync(pathOf('take.json'), 'utf8'));

function framesOf(file: string): number {
  const asked = ['-v', 'error', '-show_entries', 'stream=duration_ts', '-of', 'csv=p=0', pathOf(file)];
  return Number(execFileSync('ffprobe', asked, { encoding: 'utf8' }));
}

/** dBFS of what the file holds near that pitch. A busy machine drops sound, which leaves a tone's usual level as it is. */
function levelOf(file: string, hertz: number): number {
  const near = ['-af', `bandpass=f=${hertz}:w=4,bandpass=f=${hertz}:w=4`, '-f', 'f32le', '-'];
  const bytes = execFileSync('ffmpeg', ['-v', 'error', '-i', pathOf(file), ...near], { maxBuffer: 2 ** 28 });
  const sizes = new Float32Array(new Uint8Array(bytes).buffer).map(Math.abs).sort();
  return 20 * Math.log10(sizes[Math.floor(sizes.length * 0.95)] ?? 0);
}

const hasWritten = (seconds: number) =>
  expect
    .poll(() => desktop.console.evaluate(`corvellanDesktop.multitrack({ op: 'status' }).then((it) => it.frames)`))
    .toBeGreaterThan(seconds * SOUND_RATE);

const meter = (name: string) =>
  desktop.console.evaluate<number>(
    `Math.round(document.querySelector('[aria-label="${name} input level"]').ariaValueNow)`,
  );

test('two tones go to two files of one length, with Live in front and through a pause', async () => {
  const desk = desktop.console;
  await desk.press('● Record');
  await desk.press('Allow');
  await hasWritten(1);
  await desk.press('Pause');
  await desk.press('Resume');
  await desk.open('Live');
  await desktop.file('Save Project');
  await hasWritten(4);
  await desk.open('Audio');
  await desktop.photograph('recorder');
  await desk.press('■ Stop & save');
  await desk.reads('Saved 3 WAV tracks');

  expect(manifest().incomplete).toBe(false);
  expect(files.map(framesOf)).toEqual(files.map(() => manifest().frames));
  expect(levelOf('001-Voice.wav', 440)).toBeCloseTo(-12, 0);
  expect(levelOf('002-Piano.wav', 3000)).toBeCloseTo(-20, 0);
  expect(Math.max(levelOf('001-Voice.wav', 3000), levelOf('002-Piano.wav', 440))).toBeLessThan(-40);
});

test('the take sounds on the strips, whose live inputs are silent until Stop', async () => {
  const desk = desktop.console;
  sound.silence('Microphone');
  await expect.poll(() => meter('Voice')).toBeLessThan(-60);
  await desk.tick('Loop selection');
  // A machine that stands still for a second stops a playback.
  const whilePlaying = async <T>(look: () => Promise<T>) => {
    if ((await desk.words()).includes('▶ Play')) await desk.press('▶ Play');
    await desk.reads('Ⅱ Pause playback');
    return look();
  };
  await expect.poll(() => whilePlaying(() => Promise.all([meter('Voice'), meter('Piano')]))).toEqual([-12, -20]);

  sound.play('Microphone', twoTones);
  await whilePlaying(() => desk.press('Ⅱ Pause playback'));
  await desk.reads('the live inputs stay silent');
  await expect.poll(() => meter('Voice')).toBeLessThan(-60);
  await desk.press('■ Stop playback');
  await expect.poll(() => meter('Voice')).toBe(-12);
  await desktop.file('Save Project');
  await expect.poll(() => readFileSync(join(desktop.folder, PROJECT), 'utf8')).toContain(pathOf('take.json'));
});

test('a take that the page leaves behind is saved by the next one', async () => {
  await desktop.console.tick('Loop selection');
  await desktop.console.press('● Record');
  await hasWritten(1);
  await desktop.console.reload();
  await desktop.console.reads('Saved 3 WAV tracks of the take that was interrupted');
  expect(manifest()).toMatchObject({ incomplete: true, frames: framesOf('002-Piano.wav') });
});

test('after a killed host the files play, the folder is forgotten, and a project brings its take back', async () => {
  const desk = desktop.console;
  await showTakes(desktop);
  await desk.reads(basename(desktop.folder));
  await desk.press('● Record');
  // The last second of a file may be missing from its head.
  await hasWritten(3.2);
  desktop.kill('host');
  await desk.reads('No folder selected');
  await desk.reads('TAKE STOPPED');
  for (const file of files) expect(framesOf(file)).toBeGreaterThan(2 * SOUND_RATE);

  await desk.reload();
  await desk.open('Live');
  await desk.reads('Preview + Program');
  desktop.launch(join(desktop.folder, PROJECT));
  await desk.press('Don’t Save');
  await desk.reads('Sunday Service opened');
  await showTakes(desktop);
  await desk.reads('Take 1 · Piano');
});
