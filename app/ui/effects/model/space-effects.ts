import { defineEffect, effectParam, optionalEffectParam } from './effect-parameter.ts';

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
  reverb: defineEffect('Corvellan Reverb', {
    time: effectParam('Decay (seconds)', 0.1, 6, 1.8),
    tone: effectParam('Tone (Hz)', 500, 18_000, 6500, 100),
    mix: effectParam('Wet mix', 0, 1, 0.2),
    predelay: optionalEffectParam('Pre-delay (seconds)', 0, 0.25, 0, 0.001),
    lowcut: optionalEffectParam('Low cut (Hz)', 20, 1000, 20, 1),
    size: optionalEffectParam('Room size', 0.25, 2, 1),
    diffusion: optionalEffectParam('Diffusion', 0, 1, 0.7),
    width: optionalEffectParam('Stereo width', 0, 2, 1),
  }),
  delay: defineEffect('Corvellan Delay', delayParameters(0.35, 0.3)),
  'ping-pong': defineEffect('Corvellan Ping-Pong Delay', delayParameters(0.25, 0.4)),
  chorus: defineEffect('Corvellan Chorus', {
    rate: effectParam('Rate (Hz)', 0.05, 8, 0.8),
    depth: effectParam('Depth', 0, 1, 0.5),
    mix: effectParam('Wet mix', 0, 1, 0.35),
    voices: optionalEffectParam('Voices', 1, 4, 1, 1),
    spread: optionalEffectParam('Stereo spread', 0, 1, 0.7),
    delay: optionalEffectParam('Base delay (seconds)', 0.005, 0.04, 0.018, 0.001),
  }),
  flanger: defineEffect('Corvellan Flanger', {
    rate: effectParam('Rate (Hz)', 0.05, 8, 0.3),
    depth: effectParam('Depth', 0, 1, 0.6),
    feedback: effectParam('Feedback', 0, 0.8, 0.4),
    mix: effectParam('Wet mix', 0, 1, 0.35),
    delay: optionalEffectParam('Base delay (seconds)', 0.001, 0.01, 0.004, 0.0001),
    polarity: optionalEffectParam('Invert feedback', 0, 1, 0, 1),
  }),
  phaser: defineEffect('Corvellan Phaser', {
    rate: effectParam('Rate (Hz)', 0.05, 8, 0.5),
    depth: effectParam('Depth', 0, 1, 0.5),
    mix: effectParam('Wet mix', 0, 1, 0.5),
    stages: optionalEffectParam('Stages', 2, 12, 4, 1),
    center: optionalEffectParam('Center (Hz)', 100, 5000, 1000, 1),
    feedback: optionalEffectParam('Feedback', 0, 0.8, 0),
  }),
  tremolo: defineEffect('Corvellan Tremolo', {
    rate: effectParam('Rate (Hz)', 0.1, 20, 4),
    depth: effectParam('Depth', 0, 1, 0.5),
    shape: optionalEffectParam('Wave shape', 0, 2, 0, 1),
    stereo: optionalEffectParam('Stereo phase', 0, 1, 0),
  }),
  'auto-pan': defineEffect('Corvellan Auto Pan', {
    rate: effectParam('Rate (Hz)', 0.05, 10, 0.6),
    depth: effectParam('Depth', 0, 1, 0.7),
    shape: optionalEffectParam('Wave shape', 0, 2, 0, 1),
    center: optionalEffectParam('Pan center', -1, 1, 0),
  }),
};
