import { expect, test, vi } from 'vitest';
import { MemoryHost, takeOf } from '../../recorder/testing/memory-host.ts';
import { openTestProduction } from '../../testing/production.ts';
import { patchSongTrack } from '../model/song-edits.ts';
import { soundsOf } from '../model/transport.ts';
import { ClipPlayer } from './song-clip-player.ts';
import { songEngine } from './song-engine.ts';
import { takeIntoClips } from './song-takes.ts';

test('a recording of more than a minute is heard as one', async () => {
  const [sampleRate, frames] = [24_000, 61 * 24_000];
  const host = new MemoryHost();
  host.sampleAt = (frame) => frame / frames;
  const engine = openTestProduction([]).engines.get(songEngine);
  engine.edit(patchSongTrack('voice', {}));
  engine.midi.recordGroup = 'take';
  const buffers = new Map<string, AudioBuffer>();
  vi.spyOn(engine.assets, 'put').mockImplementation(async ({ id, rate, channels: [samples = new Float32Array()] }) => {
    const buffer = new AudioBuffer({ length: samples.length, sampleRate: rate });
    buffer.getChannelData(0).set(samples);
    buffers.set(id, buffer);
  });
  const take = takeOf([{ id: 'voice', name: 'Voice', channels: 1 }], { sampleRate, frames });
  const run = { masterMix: false, hasAudio: true, captureOrigin: 0, captureSkip: 0, lateBefore: 0 };
  await takeIntoClips(engine, host, take, run);

  const context = new OfflineAudioContext(1, frames, sampleRate);
  const player = new ClipPlayer({ buffer: async (id) => buffers.get(id) ?? expect.unreachable() });
  await player.hold(new Set(buffers.keys()));
  for (const sound of soundsOf(engine.song, { from: 0, to: 122, absolute: 0 }, true)) {
    if (sound.kind !== 'audio') continue;
    player.play(sound.asset, context.destination, sound.at / 2, sound.offset, sound.beats / 2);
  }
  const heard = (await context.startRendering()).getChannelData(0);
  const errors = heard.map((sample, frame) => Math.abs(sample - host.sampleAt(frame)));
  expect(buffers.size).toBe(2);
  expect(Math.max(...errors.subarray(59.9 * sampleRate, 60.1 * sampleRate))).toBeLessThan(0.001);
});
