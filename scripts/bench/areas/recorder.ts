import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { defaultAudioChannel } from '../../../app/ui/mixer/model/channel.ts';
import { Desktop } from '../../../e2e/desktop.ts';
import { openBoothSound, type SoundServer, tone } from '../../../e2e/peers/sound-server.ts';
import { lastTakeFolder, openRecorder } from '../../../e2e/take-booth.ts';
import { print } from '../measure.mjs';

/** Runs in the page: counts what the audio thread captures, and notes when it begins and ends. */
const noteClocks = `{
  window.marks = [];
  window.AudioWorkletNode = class extends AudioWorkletNode {
    constructor(context, name, options) {
      super(context, name, options);
      this.port.addEventListener('message', ({ data }) => {
        if (data.type === 'block') window.captured = (window.captured ?? 0) + data.frames;
        if (data.type === 'started' || data.type === 'stopped') marks.push(performance.now() / 1000);
      });
    }
  };
}`;

async function record(sound: SoundServer, tracks: number, seconds: number) {
  const desktop = await Desktop.open(mkdtempSync(join(tmpdir(), 'bench-')), [{ width: 1600, height: 1000 }]);
  try {
    desktop.connectSound(sound);
    await desktop.start();
    // The master is the last track.
    const channels = Array.from({ length: tracks - 1 }, (_, at) =>
      defaultAudioChannel(at, { mode: 'stereo', inputIndex: 0, armed: true }),
    );
    await desktop.keep({ 'corvellan-halvane-audio-channels': channels });
    await desktop.createAccount();
    await openRecorder(desktop);
    const { console } = desktop;
    await console.evaluate(noteClocks);
    await console.press('Arm all (up to 128)');
    await console.press('● Record');
    await console.press('Allow');
    await console.reads('Recording aligned WAV tracks');
    await console.open('Live');
    await wait(1000 * seconds);
    await console.open('Audio');
    if ((await console.words()).includes('RECORDING')) await console.press('■ Stop & save');
    while (!/TAKE (SAVED|STOPPED)/.test(await console.words())) await wait(200);
    const { duration, frames, error } = JSON.parse(readFileSync(join(lastTakeFolder(desktop), 'take.json'), 'utf8'));
    const [captured, passed] = await console.evaluate<[number, number]>('[captured, marks[1] - marks[0]]');
    print(`${tracks} stereo tracks: frames lost on the way to the disk`, captured - frames, error || 'none');
    print(`${tracks} stereo tracks: seconds recorded for each that passed`, duration / passed, '1 keeps pace');
  } finally {
    await desktop.close();
    rmSync(desktop.folder, { recursive: true, force: true });
  }
}

export async function measure(): Promise<void> {
  const sound = await openBoothSound();
  try {
    sound.play('Microphone', tone(1000, 0.01));
    await record(sound, 48, 60);
    await record(sound, 128, 8);
  } finally {
    await sound.close();
  }
}
