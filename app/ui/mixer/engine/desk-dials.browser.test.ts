/*
 * Measures rendered desks from outside. A staircase of levels shows what equaliser, compressors,
 * gate and limiter make of each input level, a table of pan positions compares the two sides of
 * the output, and edits during a song are searched for jumps in the waveform. The wanted curves of
 * compressors and gate are worked out from the default settings and follow when those change; the
 * limiter's -2 dB is a fixed number.
 */
import { expect, test } from 'vitest';
import { dbToGain, gainToDb } from '../../../shared/decibels.ts';
import { compression } from '../../effects/model/compression.ts';
import type { EffectKind } from '../../effects/model/effect-catalog.ts';
import { insertOf, rackOf } from '../../effects/testing/rack.ts';
import { RATE } from '../../effects/testing/render.ts';
import { type AudioChannel, defaultAudioChannel } from '../model/channel.ts';
import { type AudioMaster, defaultAudioMaster } from '../model/master.ts';
import { openDesk, ownStep, PEAK, peakOf, setupOf, steepest } from '../testing/desk.ts';
import type { DeskSetup } from './desk.ts';

const levels = [-60, -50, -45, -40, -35, -30, -25, -20, -15, -10, -5, 0];
const usual = defaultAudioChannel(0);

/** The level at which 1 kHz comes out, for each at which it goes in for a second. */
async function transfer(channel: Partial<AudioChannel>, master: Partial<AudioMaster>): Promise<readonly number[]> {
  const plain = setupOf({ a: channel });
  const setup = { ...plain, master: { ...plain.master, ...master } };
  const { context, feed, hear } = openDesk(setup, { seconds: levels.length });
  const buffer = new AudioBuffer({ length: levels.length * RATE, sampleRate: RATE });
  const gains = levels.map(dbToGain);
  const tone = buffer.getChannelData(0);
  for (const frame of tone.keys()) {
    // Each level holds for one second: frames of second 0 sound at -60 dB, those of second 11 at 0
    // dB.
    tone[frame] = (gains[Math.floor(frame / RATE)] ?? 0) * Math.sin((2 * Math.PI * 1000 * frame) / RATE);
  }
  feed('a', new AudioBufferSourceNode(context, { buffer }), 1);
  const sound = await hear();
  // Just the last fifth of each second is measured, so that attack and release have settled after
  // the step. For the first level that is 0.8 s to 1 s.
  return levels.map((_, second) => gainToDb(peakOf(sound.slice((second + 0.8) * RATE, (second + 1) * RATE))));
}

/**
 * compression answers with a change in dB, which is added to the level that went in. Settings
 * without a knee count as a hard one.
 */
const compressed =
  ({ threshold, ratio, knee = 0 }: { threshold: number; ratio: number; knee?: number }) =>
  (level: number) =>
    level + compression(level, { threshold, ratio, knee });

test.each<[string, Partial<AudioChannel>, Partial<AudioMaster>, (level: number) => number]>([
  ['everything off', {}, {}, (level) => level],
  ['the strip’s equaliser', { hpf: usual.hpf, eq: usual.eq }, {}, (level) => level],
  ['the strip’s compressor', { compressor: usual.compressor }, {}, compressed(usual.compressor)],
  [
    'the strip’s gate',
    { gate: { ...usual.gate, bypass: false } },
    {},
    (level) => level + (level < usual.gate.threshold ? gainToDb(usual.gate.range) : 0),
  ],
  [
    'the master’s compressor',
    {},
    { compressor: defaultAudioMaster.compressor },
    compressed(defaultAudioMaster.compressor),
  ],
  ['the master’s limiter', {}, { limiter: defaultAudioMaster.limiter }, (level) => Math.min(level, -2)],
])('%s does what its first settings say', async (_, channel, master, wanted) => {
  const heard = await transfer(channel, master);
  const off = heard.map((level, place) => Math.abs(level - wanted(levels[place] ?? 0)));
  expect(Math.max(...off)).toBeLessThan(1);
  // The tolerance of 1 dB above would let a processor add a little gain unnoticed. Here no level
  // may come out more than 0.1 dB louder than it went in.
  expect(Math.max(...heard.map((level, place) => level - (levels[place] ?? 0)))).toBeLessThan(0.1);
});

test('nothing passes the master’s limiter above -1 dBFS', async () => {
  const plain = setupOf({ a: {} });
  const { sing, hear } = openDesk({ ...plain, master: { ...plain.master, limiter: defaultAudioMaster.limiter } });
  // A peak of 8 is about 18 dB above full scale, so the limiter has to work hard. The bound below
  // leaves it a thousandth of a dB.
  sing('a', 8);
  expect(gainToDb(peakOf(await hear()))).toBeLessThan(-0.999);
});

// Pan, then the wanted dB on the left and on the right. The centre gives 1 on each side, which
// makes √2 together; -0.5 gives about 1.30 and 0.54, which makes √2 again.
test.each([
  [-1, 3, -160],
  [-0.5, 2.3, -5.3],
  [0, 0, 0],
  [1, -160, 3],
])('a mono voice at %d keeps its power', async (pan, left, right) => {
  const { desk, context, sing } = openDesk(setupOf({ a: { mode: 'mono', pan } }));
  sing('a');
  desk.master.output.connect(context.destination);
  // Rendered directly, because both sides of the output are needed.
  const sound = await context.startRendering();
  const heard = [0, 1].map((side) => gainToDb(peakOf(sound.getChannelData(side).slice(RATE / 2)) / PEAK));
  // The side that should be silent needs to be just some number here, as its exact dB value means
  // nothing.
  expect(heard).toEqual([left, right].map((level) => (level < -100 ? expect.any(Number) : expect.closeTo(level, 0))));
  expect(Math.hypot(...heard.map(dbToGain))).toBeCloseTo(Math.SQRT2, 1);
});

const quiet = { a: {}, b: {} };
const changed = (change: Partial<DeskSetup>): DeskSetup => ({ ...setupOf(quiet), ...change });
const master = { ...setupOf(quiet).master, limiter: defaultAudioMaster.limiter };
const bus = { id: 's', name: 'S', kind: 'submix', level: 1, mute: false } as const;

test.each<[string, DeskSetup | readonly EffectKind[]]>([
  ['Vocal Tune', ['vocal-tune']],
  ['a limiter and Music Denoise', ['limiter', 'denoise']],
  ['a bus', setupOf({ ...quiet, c: {} }, { c: { role: 'bus', receives: { b: { level: 1, pre: false } } } })],
  ['a submix', setupOf(quiet, { b: { bus: 's' } }, { buses: [bus] })],
  ['the master’s limiter', changed({ master })],
  ['the master’s compressor', changed({ master: { ...master, compressor: defaultAudioMaster.compressor } })],
  [
    'gate, compressor and equaliser',
    setupOf({ a: {}, b: { ...usual, id: 'b', gate: { ...usual.gate, bypass: false } } }),
  ],
  ['a receive', setupOf(quiet, { b: { receives: { a: { level: 0, pre: false } } } })],
])('who sings doesn’t hear that %s comes to another channel, and goes again', async (_, edit) => {
  const rack = rackOf();
  const { desk, sing, at, hear } = openDesk(setupOf(quiet), { rack, seconds: 1.6 });
  const apply = (next: typeof edit) => {
    // A list of effects has no channels, which tells it from a desk setup. For effects, the rack
    // changes first; applying an otherwise equal setup then makes the desk update its routing.
    if ('channels' in next) return desk.applyChannelParams(next);
    rack.configure(
      'b',
      next.map((kind) => insertOf(kind)),
    );
    desk.applyChannelParams(setupOf(quiet));
  };
  sing('a');
  at(0.402, () => apply(edit));
  at(1.003, () => apply('channels' in edit ? setupOf(quiet) : []));
  const sound = await hear();
  // The tone's own steepest step is the measure, with 2 % to spare: a gap or a sudden shift in
  // time on the singing channel would exceed it.
  expect(steepest(sound)).toBeLessThan(1.02 * ownStep(PEAK));
});
