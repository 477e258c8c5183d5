/*
 * Renders whole desks and compares what comes out with levels worked out by hand, where 1 means
 * that the usual tone came through unchanged. setupOf makes a desk of a few channels and routes,
 * sing or feed puts sound into a channel by its id, at plans a change for a moment of the
 * rendering, and hear renders. Sources and changes must therefore be in place before hear is
 * called. Further tests cover clicks, latency and what a guest gets back.
 */
import { expect, test } from 'vitest';
import { RATE } from '../../effects/testing/render.ts';
import { type AudioChannel, defaultAudioChannel } from '../model/channel.ts';
import type { AudioBus, AudioRouting } from '../model/routing.ts';
import {
  type Channels,
  endLevel,
  lateRack,
  openDesk,
  ownStep,
  PEAK,
  peakOf,
  type Routes,
  setupOf,
  steepest,
} from '../testing/desk.ts';
import { MixMinusReturn } from './mix-minus.ts';

const post = (level: number) => ({ level, pre: false });
const pre = (level: number) => ({ level, pre: true });
const bus = (id: string, kind: AudioBus['kind'], level: number): AudioBus => ({
  id,
  name: id,
  kind,
  level,
  mute: false,
});
const guest = { inputSource: 'guest:ann' };

// Name, wanted level, channels, routes, and further routing. A bus replaces the direct way: 0.5 ×
// 0.5 = 0.25. With the master left on, both ways add up: 1 + 0.5 = 1.5. The effect bus in a group
// gives 0.5 for the track itself and 0.4 × 0.5 × 0.5 = 0.1 for its send, so 0.6.
test.each<[string, number, Channels, Routes?, Partial<AudioRouting>?]>([
  [
    'a bus takes its track off the master',
    0.25,
    { a: {}, b: { fader: 0.5 } },
    { b: { role: 'bus', receives: { a: post(0.5) } } },
  ],
  [
    'unless the track stays on it',
    1.5,
    { a: {}, b: {} },
    { a: { masterEnabled: true }, b: { role: 'bus', receives: { a: post(0.5) } } },
  ],
  ['a send before the fader', 0.5, { a: { fader: 0 }, b: {} }, { b: { role: 'send', receives: { a: pre(0.5) } } }],
  [
    'no send before the fader of a muted track',
    0,
    { a: { mute: true }, b: {} },
    { b: { role: 'send', receives: { a: pre(1) } } },
  ],
  [
    'the musicians’ monitor, whatever their group’s fader does',
    1,
    { a: {}, b: {}, g: { fader: 0 } },
    { b: { role: 'send', receives: { a: pre(1) } }, g: { role: 'group', receives: { a: post(1) } } },
  ],
  [
    'not when the group is muted',
    0,
    { a: {}, b: {}, g: { mute: true } },
    { b: { role: 'send', receives: { a: pre(1) } }, g: { role: 'group', receives: { a: post(1) } } },
  ],
  ['a submix', 0.5, { a: {} }, { a: { bus: 's' } }, { buses: [bus('s', 'submix', 0.5)] }],
  [
    'an effect bus in a group',
    0.6,
    { a: {} },
    { a: { group: 'g', sends: { f: post(0.4) } } },
    { buses: [bus('f', 'fx', 0.5)], groups: [bus('g', 'fx', 0.5)] },
  ],
  ['a group master', 0.25, { a: {}, g: { fader: 0.5 } }, { g: { role: 'group', receives: { a: post(0.5) } } }],
  ['another’s solo', 0, { a: {}, c: { solo: true } }],
  [
    'a solo through its bus and group',
    1,
    { a: { solo: true }, b: {}, g: {} },
    { b: { role: 'bus', receives: { a: post(1) } }, g: { role: 'group', receives: { b: post(1) } } },
  ],
  ['a bus that is a track by now', 1, { a: {}, b: {} }, { b: { role: 'track', receives: { a: post(1) } } }],
  ['the solo of its bus', 1, { a: {}, b: { solo: true } }, { b: { role: 'bus', receives: { a: post(1) } } }],
])('%s', async (_, level, ...setup) => {
  const { sing, hear } = openDesk(setupOf(...setup));
  sing('a');
  expect(endLevel(await hear())).toBeCloseTo(level, 2);
});

test.each<[string, number, Partial<AudioChannel>]>([
  ['fader', 0.5, { fader: 0.5 }],
  ['mute', 0, { mute: true }],
])('a group’s %s counts at MON, too', async (_, level, group) => {
  const routes = { g: { role: 'group', receives: { a: post(1) } } } as const;
  const { desk, sing, hear } = openDesk(setupOf({ a: { monitor: true }, g: group }, routes));
  sing('a');
  // Listens at the sum of the monitors, where the strip's own fader plays no part; the group
  // reaches it by the strip's groupLevel.
  expect(endLevel(await hear(desk.monitorSum))).toBeCloseTo(level, 2);
});

const { compressor } = defaultAudioChannel(0);
/**
 * -6.02 dB at 1 kHz is a factor of 0.5.
 */
const bell = { id: 'b', enabled: true, type: 'peaking', frequency: 1000, gain: -6.02, q: 1 } as const;

// Polarity ends at 1, as the size of the level counts and not its sign; on the way, the gain
// glides through 0. Make-up gain works even with the compressor bypassed, since the strip applies
// it at the fader: 6.02 dB is a factor of 2.
test.each<[string, Partial<AudioChannel>, number]>([
  ['trim', { gain: 0.5 }, 0.5],
  ['polarity', { phase: true }, 1],
  ['EQ', { eq: [bell] }, 0.5],
  ['make-up gain', { compressor: { ...compressor, bypass: true, makeupGain: 6.02 } }, 2],
  ['pan', { pan: 1 }, 0],
  ['fader', { fader: 0.5 }, 0.5],
  ['mute', { mute: true }, 0],
])('%s moves while sound runs, without a click', async (_, change, level) => {
  // The bell is there from the start with 0 dB, so the EQ case moves a running filter and doesn't
  // add one.
  const flat = { eq: [{ ...bell, gain: 0 }] };
  const { desk, sing, at, hear } = openDesk(setupOf({ a: flat }));
  sing('a');
  at(0.302, () => desk.applyChannelParams(setupOf({ a: { ...flat, ...change } })));
  const sound = await hear();
  expect(endLevel(sound)).toBeCloseTo(level, 1);
  // A louder tone is steeper by itself, so the limit grows with the level: for make-up gain it is
  // doubled.
  expect(steepest(sound)).toBeLessThan(1.05 * Math.max(1, level) * ownStep(PEAK));
});

test('the compressor narrows 20 dB to under 10', async () => {
  const levelOf = async (peak: number) => {
    const { sing, hear } = openDesk(
      setupOf({ a: { compressor: { ...compressor, threshold: -40, ratio: 8, release: 3 } } }),
    );
    sing('a', peak);
    return endLevel(await hear());
  };
  // Ten times the peak goes in, which is 20 dB. Less than three times may come out, about 9.5 dB.
  expect((await levelOf(0.5)) / (await levelOf(0.05))).toBeLessThan(3);
});

// The tone peaks at about -20 dBFS: above -40, so the gate stays open, and below -10, so it closes
// to its range of 0.25.
test.each([
  [-40, 1],
  [-10, 0.25],
])('a gate at %d dB lets %d through', async (threshold, level) => {
  const gate = { ...defaultAudioChannel(0).gate, bypass: false, range: 0.25, threshold };
  const { sing, hear } = openDesk(setupOf({ a: { gate } }), { seconds: 1.2 });
  sing('a');
  expect(endLevel(await hear())).toBeCloseTo(level, 2);
});

test.each<[string, Channels, Routes]>([
  ['a muted microphone', { a: { mute: true } }, {}],
  ['a backstage guest, also before the fader', { a: guest, b: {} }, { b: { role: 'send', receives: { a: pre(1) } } }],
])('%s is metered, and not heard for a single sample', async (_, channels, routes) => {
  const { desk, sing, hear } = openDesk(setupOf(channels, routes));
  sing('a');
  // Exactly 0: a strip that started open and glided shut would already fail.
  expect(peakOf(await hear())).toBe(0);
  // The strip's meter sits before the gate, the backstage stage and the fader, so it still sees
  // the tone.
  expect(desk.strips.get('a')?.peak).toBeCloseTo(-20, 0);
});

test.each<[string, Routes, Partial<AudioRouting>?]>([
  ['straight to the master', {}],
  ['one into the other', { b: { role: 'bus', receives: { a: post(1) } } }],
  ['one through a slow submix', { b: { bus: 's' } }, { buses: [bus('s', 'submix', 1)] }],
])('clicks through a slow strip and an empty one arrive together: %s', async (_, routes, more) => {
  const setup = { ...setupOf({ a: {}, b: {} }, routes, more), eqBypass: { a: true, b: true } };
  const { context, desk, feed, hear } = openDesk(setup, { rack: lateRack({ a: 4096, s: 20_000 }), seconds: 1.2 });
  const buffer = new AudioBuffer({ length: RATE, sampleRate: RATE });
  buffer.getChannelData(0)[RATE / 2] = 1;
  for (const id of ['a', 'b']) feed(id, new AudioBufferSourceNode(context, { buffer }));
  const sound = await hear();
  // The click is half a second into the buffer; the delay of the routing and that of the master
  // come on top.
  const arrival = Math.round((0.5 + desk.routing.masterLatency + desk.master.latency) * RATE);
  // Both clicks must fall on the same frame to reach twice the peak; apart, each would reach it
  // once.
  expect(sound[arrival]).toBeCloseTo(2 * PEAK, 2);
});

// Both singers take the same ways, so the guest must be missing from inside each bus. The other
// one comes through b and c into d: (0.5 + 0.25) × 0.5 = 0.375.
test.each([
  ['the guest', 'g', 0],
  ['everybody else, as loud as in the mix', 'a', 0.375],
])('through two buses into a third, a guest’s return has of %s', async (_, singer, level) => {
  const both = { role: 'bus', receives: { a: post(1), g: post(1) } } as const;
  const setup = setupOf(
    { a: {}, g: guest, b: { fader: 0.5 }, c: { fader: 0.25 }, d: { fader: 0.5 } },
    { b: both, c: both, d: { role: 'bus', receives: { b: post(1), c: post(1) } } },
  );
  const { context, desk, sing, hear } = openDesk(setup, { live: true });
  const heard = new MixMinusReturn(context, 'ann');
  heard.update(setup.channels, desk.strips, setup.master, setup.routing);
  sing(singer);
  expect(endLevel(await hear(heard.output))).toBeCloseTo(level, 2);
});
