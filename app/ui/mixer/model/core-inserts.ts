import { gainToDb } from '../../../shared/decibels.ts';
import { remembered } from '../../../shared/keep.ts';
import type { BuiltinInsert, EffectValues } from '../../effects/model/builtin-insert.ts';
import type { EffectKind, ValuesOf } from '../../effects/model/effect-catalog.ts';
import { bandValues, MOST_BANDS } from '../../effects/model/eq-bands.ts';
import type { AudioChannel } from './channel.ts';
import type { AudioMaster } from './master.ts';

/** One of a strip's own processors, as the effects' processors take it. */
export const coreInsert = <Kind extends EffectKind>(
  kind: Kind,
  bypass: boolean,
  values: Partial<ValuesOf<Kind>>,
): BuiltinInsert => ({ id: kind, kind, bypass, values: values as EffectValues });

/** The channel's meter shows peaks, and its processors are to work by what it shows: by the whole sound, and by peaks. */
export const asMetered = { detector: 20, rms: 0 };
/** Closed below its threshold, without a slope. */
const SHUT = 1000;

/**
 * One for each strip. An unarmed channel isn't heard, and has no dynamics: on a new desk, that is most of them. What
 * hasn't changed stays the same record, so that nothing is sent to the audio thread for it.
 */
export function channelInserts() {
  const lowCut = remembered((frequency: number, bypass: boolean) => coreInsert('filter', bypass, { frequency }));
  const eq = remembered((bands: AudioChannel['eq'], bypass: boolean) =>
    coreInsert('equalizer', bypass, bandValues(bands.slice(0, MOST_BANDS))),
  );
  // The make-up gain lies at the fader.
  const compressor = remembered(({ bypass, makeupGain: _, ...values }: AudioChannel['compressor'], armed: boolean) =>
    coreInsert('studio-compressor', bypass || !armed, { ...values, ...asMetered }),
  );
  const gate = remembered(({ bypass, range, ...values }: AudioChannel['gate'], armed: boolean) => [
    coreInsert('studio-gate', bypass || !armed, { ...values, range: -gainToDb(range), ratio: SHUT, detector: 20 }),
  ]);
  const shaping = remembered((...inserts: readonly BuiltinInsert[]) => inserts);
  return {
    /** Low cut, equaliser and compressor. */
    shaping: (channel: AudioChannel, eqBypass: boolean) =>
      shaping(lowCut(channel.hpf, eqBypass), eq(channel.eq, eqBypass), compressor(channel.compressor, channel.armed)),
    gate: (channel: AudioChannel) => gate(channel.gate, channel.armed),
  };
}

/** dB: no sound comes near it. */
const OUT_OF_REACH = 60;

export const masterInserts = remembered(
  ({ bypass, ...compressor }: AudioMaster['compressor'], { enabled, ...limiter }: AudioMaster['limiter']) => [
    coreInsert('studio-compressor', bypass, { ...compressor, ...asMetered }),
    // One that is off is kept out of reach: without it, all sound would come earlier.
    coreInsert('limiter', false, enabled ? limiter : { ...limiter, threshold: OUT_OF_REACH, ceiling: OUT_OF_REACH }),
  ],
);
