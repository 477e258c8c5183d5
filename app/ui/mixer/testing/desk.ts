import { offlineContext, RATE, whenLoaded } from '../../effects/testing/render.ts';
import { Desk, type DeskSetup } from '../engine/desk.ts';
import type { InsertRack } from '../engine/insert-rack.ts';
import { type AudioChannel, defaultAudioChannel } from '../model/channel.ts';
import { defaultAudioMaster } from '../model/master.ts';
import { type AudioRouting, type ChannelRoute, emptyRouting } from '../model/routing.ts';

/** Of whoever sings. */
export const PEAK = 0.1;

export type Channels = Readonly<Record<string, Partial<AudioChannel>>>;
export type Routes = Readonly<Record<string, Partial<ChannelRoute>>>;

/** Open at 0 dB, with nothing in the way. */
export function setupOf(channels: Channels, routes: Routes = {}, more: Partial<AudioRouting> = {}): DeskSetup {
  const { compressor } = defaultAudioChannel(0);
  const plain = { mode: 'stereo', fader: 1, hpf: 20, eq: [], compressor: { ...compressor, bypass: true } } as const;
  const whole = Object.entries(routes).map(([id, route]) => [id, { bus: 'master', group: '', sends: {}, ...route }]);
  return {
    channels: Object.entries(channels).map(([id, fields]) => defaultAudioChannel(0, { ...plain, id, ...fields })),
    master: {
      ...defaultAudioMaster,
      fader: 1,
      compressor: { ...defaultAudioMaster.compressor, bypass: true },
      limiter: { ...defaultAudioMaster.limiter, enabled: false },
    },
    routing: { ...emptyRouting(), ...more, channels: Object.fromEntries(whole) },
    eqBypass: {},
  };
}

/** Holds the sound of the named strips back by so many samples. */
export const lateRack = (frames: Readonly<Record<string, number>>): InsertRack => ({
  attach: (context, id, input) => input.connect(new DelayNode(context, { delayTime: (frames[id] ?? 0) / RATE })),
  latency: (id) => (frames[id] ?? 0) / RATE,
  detach: () => {},
  subscribe: () => () => {},
});

function stripOf({ strips }: Desk, id: string) {
  const strip = strips.get(id);
  if (!strip) throw new Error(`No channel ${id}`);
  return strip;
}

/** A desk on which guest Ann may be live, rendered offline. */
export function openDesk(setup: DeskSetup, { rack = lateRack({}), live = false, seconds = 0.6 } = {}) {
  const context = offlineContext(seconds, RATE);
  const desk = new Desk(context, rack);
  desk.applyChannelParams(setup, [{ id: 'ann', name: 'Ann', live }]);
  const feed = (id: string, source: AudioScheduledSourceNode, peak = PEAK) => {
    const level = source.connect(new GainNode(context, { gain: peak }));
    for (const side of [0, 1]) level.connect(stripOf(desk, id).patch, 0, side);
    source.start();
  };
  return {
    context,
    desk,
    feed,
    sing: (id: string, peak?: number) => feed(id, new OscillatorNode(context, { frequency: 1000 }), peak),
    at: (time: number, work: () => void) =>
      void context.suspend(time).then(() => {
        work();
        return context.resume();
      }),
    async hear(node: AudioNode = desk.master.output) {
      node.connect(context.destination);
      await whenLoaded(context);
      return (await context.startRendering()).getChannelData(0);
    },
  };
}

export const peakOf = (sound: Float32Array) => sound.reduce((peak, sample) => Math.max(peak, Math.abs(sample)), 0);
/** Of the last 50 ms, as a share of what went in. */
export const endLevel = (sound: Float32Array) => peakOf(sound.slice(-0.05 * RATE)) / PEAK;
/** The largest step from one sample to the next. */
export const steepest = (sound: Float32Array) =>
  peakOf(sound.slice(1).map((sample, place) => sample - (sound[place] ?? 0)));
/** Of a tone of 1 kHz. */
export const ownStep = (peak: number) => (peak * 2 * Math.PI * 1000) / RATE;
