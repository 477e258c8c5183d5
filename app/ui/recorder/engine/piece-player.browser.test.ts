import { expect, test } from 'vitest';
import { MemoryHost, takeOf } from '../testing/memory-host.ts';
import { type Performance, PiecePlayer } from './piece-player.ts';

const RATE = 48_000;
/** The frame at which the first piece sounds. */
const FIRST = 7200;

function stage(sampleRate: number, how: Partial<Performance>, hertz = 101) {
  const context = new OfflineAudioContext(1, 3 * RATE, RATE);
  const host = new MemoryHost();
  const frames = 10 * sampleRate;
  host.take = takeOf([], { sampleRate, frames });
  host.sampleAt = (frame) => Math.sin((2 * Math.PI * hertz * frame) / sampleRate);
  const voices = [{ id: 'vox', channels: 1, node: context.destination, start: 0, frames }];
  const whole = { take: host.take, voices, position: 0, range: { start: 0, end: 10 }, loops: false };
  return { context, host, player: new PiecePlayer(host.multitrack, context, { ...whole, ...how }) };
}

async function hear({ context, player }: ReturnType<typeof stage>): Promise<Float32Array> {
  await player.pump();
  for (let time = 0.25; time < 3; time += 0.25) {
    void context.suspend(time).then(() => player.pump().finally(() => context.resume()));
  }
  return (await context.startRendering()).getChannelData(0).subarray(FIRST);
}

const largest = (sound: Float32Array, of: (sample: number, at: number) => number) =>
  sound.reduce((most, sample, at) => Math.max(most, Math.abs(of(sample, at))), 0);

test.each([48_000, 44_100, 22_050, 192_000])(
  'the pieces of a take at %i Hz join into the tone that was recorded',
  async (rate) => {
    const sound = await hear(stage(rate, { position: 1 }));
    expect(largest(sound, (sample, at) => sample - Math.sin((2 * Math.PI * 101 * at) / RATE))).toBeLessThan(0.001);
  },
);

test('a loop that cuts a wave at its crest comes round without a click', async () => {
  const sound = await hear(stage(RATE, { loops: true, range: { start: 0, end: 0.75 } }));
  expect(largest(sound.subarray(-RATE), (sample) => sample)).toBeGreaterThan(0.99);
  // The tone itself moves by 0.013 a sample.
  expect(largest(sound, (sample, at) => sample - (sound[at - 1] ?? 0))).toBeLessThan(0.02);
});

test('a loop of whole waves is heard as if there were no loop', async () => {
  const sound = await hear(stage(RATE, { loops: true, range: { start: 0, end: 0.6 } }, 100));
  expect(largest(sound, (sample, at) => sample - Math.sin((2 * Math.PI * 100 * at) / RATE))).toBeLessThan(0.001);
});

test('a piece that comes too late is not played', async () => {
  const { context, player } = stage(RATE, {});
  await player.pump();
  await context.startRendering();
  await expect(player.pump()).rejects.toThrow('Playback disk could not keep up');
});

test('a host that has forgotten the take is reminded of it', async () => {
  const playing = stage(RATE, {});
  const { before } = playing.host;
  before['read-playback'] = () => Promise.reject(new Error('Invalid playback range'));
  before['restore-playback'] = () => delete before['read-playback'];
  expect(largest(await hear(playing), (sample) => sample)).toBeGreaterThan(0.99);
});
