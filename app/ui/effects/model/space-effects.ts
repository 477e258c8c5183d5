/*
 * Describes the reverb, delay and modulation effects as plain data; no sound is processed here. An
 * entry gives its parameters as label, lowest, highest and default value, sometimes with a step,
 * together with a sketch from which the preview is drawn. The two delays spread `echoes` first and
 * then add their own name and parameters, so a change there reaches both. `runsOn` is 'nodes'
 * except for the flanger, which names the 'studio-dynamics' worklet. A starting point must use the
 * keys of its own effect's parameters.
 */
import { defineEffect } from './effect-definition.ts';
import { asOptional, effectChoice, effectParam, optionalEffectParam, wholeEffectParam } from './effect-parameter.ts';
import { waved } from './effect-sketch.ts';

/**
 * Tremolo and auto-pan share this one definition, so adding, renaming or reordering a shape
 * changes both.
 */
const waveShape = asOptional(effectChoice('Wave shape', ['Sine', 'Triangle', 'Square']));

/** What both delays have in common. */
const echoes = {
  family: 'space',
  category: 'Delay',
  runsOn: 'nodes',
  latency: 0,
  sketch: {
    view: 'echoes',
    // The result is 1 where nothing sounds and smaller where an echo is louder. An `across` from 0
    // to 1 covers two seconds, the longest delay time, and a spike is 0.025 seconds wide. With
    // time 0.35, feedback 0.3 and mix 0.25, across 0 gives 1 - 0.25 = 0.75, and across 0.18 is
    // 0.36 seconds, just past the first repeat, so 1 - 0.25 * 0.3 = 0.925. At feedback 0 the first
    // spike remains, as 0 ** 0 is 1. The parameter type is written out because this object stands
    // outside defineEffect, which could otherwise supply it.
    line: ({ time, mix, feedback }: Readonly<Record<'time' | 'mix' | 'feedback', number>>, across: number) =>
      (2 * across) % time < 0.025 ? 1 - mix * feedback ** Math.floor((2 * across) / time) : 1,
  },
  startingPoints: {
    'Quarter note': { sync: 1, tempo: 120, division: 1, feedback: 0.35, lowcut: 180, highcut: 5000, mix: 0.2 },
    'Dotted eighth': { sync: 1, division: 0.75, feedback: 0.4, mix: 0.25 },
    Slapback: { sync: 0, time: 0.095, feedback: 0.1, mix: 0.15 },
  },
} as const;

/**
 * The arguments are only the defaults of time and feedback; ranges and keys are the same for both
 * delays, which lets them share the starting points in `echoes`. 'Dotted eighth' names no tempo,
 * for instance, and so relies on the 120 given here. Feedback stops at 0.85 because a repeat must
 * be quieter than the one before it: at 1 or more the echoes would never die away.
 */
const delayParameters = (time: number, feedback: number) => ({
  time: effectParam('Time (seconds)', 0.01, 2, time),
  feedback: effectParam('Feedback', 0, 0.85, feedback),
  mix: effectParam('Wet mix', 0, 1, 0.25),
  tempo: optionalEffectParam('Tempo (BPM)', 30, 240, 120, 1),
  sync: optionalEffectParam('Tempo sync', 0, 1, 0, 1),
  division: optionalEffectParam('Beat division', 0.125, 4, 1, 0.125),
  lowcut: optionalEffectParam('Low cut (Hz)', 20, 2000, 20, 1),
  highcut: optionalEffectParam('High cut (Hz)', 500, 20_000, 7000, 1),
});

/** Rooms, echoes and movement. */
export const spaceEffects = {
  reverb: defineEffect({
    name: 'Corvellan Reverb',
    family: 'space',
    category: 'Reverb',
    runsOn: 'nodes',
    latency: 0,
    isRoom: true,
    sketch: { view: 'room', line: ({ time, mix }, across) => 1 - Math.exp((-24 * across) / time) * 0.85 * mix },
    parameters: {
      time: effectParam('Decay (seconds)', 0.1, 6, 1.8),
      tone: effectParam('Tone (Hz)', 500, 18_000, 6500, 100),
      mix: effectParam('Wet mix', 0, 1, 0.2),
      predelay: optionalEffectParam('Pre-delay (seconds)', 0, 0.25, 0, 0.001),
      lowcut: optionalEffectParam('Low cut (Hz)', 20, 1000, 20, 1),
      size: optionalEffectParam('Room size', 0.25, 2, 1),
      diffusion: optionalEffectParam('Diffusion', 0, 1, 0.7),
      width: optionalEffectParam('Stereo width', 0, 2, 1),
    },
    startingPoints: {
      'Vocal plate': { time: 2.2, predelay: 0.035, lowcut: 180, tone: 7000, diffusion: 0.9, mix: 0.18 },
      'Short room': { time: 0.6, predelay: 0.008, lowcut: 120, tone: 5500, mix: 0.15 },
      'Wide hall': { time: 4, predelay: 0.05, lowcut: 220, width: 1.4, mix: 0.25 },
    },
  }),
  delay: defineEffect({ ...echoes, name: 'Corvellan Delay', parameters: delayParameters(0.35, 0.3) }),
  'ping-pong': defineEffect({
    ...echoes,
    name: 'Corvellan Ping-Pong Delay',
    parameters: delayParameters(0.25, 0.4),
  }),
  chorus: defineEffect({
    name: 'Corvellan Chorus',
    family: 'movement',
    category: 'Modulation',
    runsOn: 'nodes',
    latency: 0,
    sketch: { view: 'wave', line: waved },
    parameters: {
      rate: effectParam('Rate (Hz)', 0.05, 8, 0.8),
      depth: effectParam('Depth', 0, 1, 0.5),
      mix: effectParam('Wet mix', 0, 1, 0.35),
      voices: asOptional(wholeEffectParam('Voices', 1, 4, 1)),
      spread: optionalEffectParam('Stereo spread', 0, 1, 0.7),
      delay: optionalEffectParam('Base delay (seconds)', 0.005, 0.04, 0.018, 0.001),
    },
  }),
  flanger: defineEffect({
    name: 'Corvellan Flanger',
    family: 'movement',
    category: 'Modulation',
    runsOn: 'studio-dynamics',
    latency: 0,
    sketch: { view: 'wave', line: waved },
    parameters: {
      rate: effectParam('Rate (Hz)', 0.05, 8, 0.3),
      depth: effectParam('Depth', 0, 1, 0.6),
      feedback: effectParam('Feedback', 0, 0.8, 0.4),
      mix: effectParam('Wet mix', 0, 1, 0.35),
      delay: optionalEffectParam('Base delay (seconds)', 0.001, 0.01, 0.004, 0.0001),
      polarity: optionalEffectParam('Invert feedback', 0, 1, 0, 1),
    },
  }),
  phaser: defineEffect({
    name: 'Corvellan Phaser',
    family: 'movement',
    category: 'Modulation',
    runsOn: 'nodes',
    latency: 0,
    sketch: { view: 'wave', line: waved },
    parameters: {
      rate: effectParam('Rate (Hz)', 0.05, 8, 0.5),
      depth: effectParam('Depth', 0, 1, 0.5),
      mix: effectParam('Wet mix', 0, 1, 0.5),
      stages: asOptional(wholeEffectParam('Stages', 2, 12, 4)),
      center: optionalEffectParam('Center (Hz)', 100, 5000, 1000, 1),
      feedback: optionalEffectParam('Feedback', 0, 0.8, 0),
    },
  }),
  tremolo: defineEffect({
    name: 'Corvellan Tremolo',
    family: 'movement',
    category: 'Modulation',
    runsOn: 'nodes',
    latency: 0,
    sketch: { view: 'wave', line: waved },
    parameters: {
      rate: effectParam('Rate (Hz)', 0.1, 20, 4),
      depth: effectParam('Depth', 0, 1, 0.5),
      shape: waveShape,
      stereo: optionalEffectParam('Stereo phase', 0, 1, 0),
    },
  }),
  'auto-pan': defineEffect({
    name: 'Corvellan Auto Pan',
    family: 'movement',
    category: 'Stereo',
    runsOn: 'nodes',
    latency: 0,
    sketch: { view: 'wave', line: waved },
    parameters: {
      rate: effectParam('Rate (Hz)', 0.05, 10, 0.6),
      depth: effectParam('Depth', 0, 1, 0.7),
      shape: waveShape,
      center: optionalEffectParam('Pan center', -1, 1, 0),
    },
  }),
};
