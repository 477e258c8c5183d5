import type { ValuesOf } from '../../model/effect-catalog.ts';
import type { Patch } from '../patch.ts';
import type { Recipe } from './recipe.ts';

/** Noise that dies away; the same noise every time, so that a room sounds next Sunday as it did. */
function impulseResponse(sampleRate: number, seconds: number, diffusion: number): AudioBuffer {
  const length = Math.max(1, Math.round(sampleRate * seconds));
  const response = new AudioBuffer({ numberOfChannels: 2, length, sampleRate });
  const envelope = new Float32Array(length).map((_, frame) => (1 - frame / length) ** (1.1 + 2 * diffusion));
  let state = 7419;
  const noise = (level: number): number => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) | 0;
    return (state / 2 ** 31) * level;
  };
  for (const channel of [0, 1]) response.copyToChannel(envelope.map(noise), channel);
  return response;
}

export const reverb: Recipe<'reverb'> = (patch, input) => {
  // A convolver holds the page while it takes its response: nothing else makes a new one.
  const seconds = patch.fixed(({ time, size }) => time * size);
  const diffusion = patch.fixed((values) => values.diffusion);
  const buffer = impulseResponse(patch.context.sampleRate, seconds, diffusion);
  const room = input
    .connect(patch.delay(({ predelay }) => predelay, 0.25))
    .connect(patch.own(new ConvolverNode(patch.context, { buffer })))
    .connect(patch.filter('highpass', ({ lowcut }) => lowcut))
    .connect(patch.filter('lowpass', ({ tone }) => tone));
  return patch.midSide(room, { side: (side) => side.connect(patch.gain(({ width }) => width)) });
};

/** The parts that both delays have. Their time is built in: one that glided would bend the pitch of every repeat. */
function echoParts(patch: Patch<ValuesOf<'delay'>>, input: AudioNode) {
  return {
    seconds: patch.fixed(({ sync, tempo, division, time }) => (sync ? (60 / tempo) * division : time)),
    /** Sound takes a block longer around a loop than its delays say. */
    block: 128 / patch.context.sampleRate,
    source: input.connect(patch.filter('highpass', ({ lowcut }) => lowcut)),
    // Without a peak: that, times the feedback, might be above 1, and the repeats would grow into a howl.
    duller: () => patch.filter('lowpass', ({ highcut }) => highcut, Math.SQRT1_2),
    quieter: patch.gain(({ feedback }) => feedback),
  };
}

export const delay: Recipe<'delay'> = (patch, input) => {
  const { seconds, block, source, duller, quieter } = echoParts(patch, input);
  const echo = source.connect(patch.delay(block)).connect(patch.delay(seconds - block));
  return echo.connect(duller()).connect(quieter).connect(echo);
};

export const pingPong: Recipe<'ping-pong'> = (patch, input) => {
  const { seconds, block, source, duller, quieter } = echoParts(patch, input);
  const left = source.connect(patch.delay(seconds));
  left
    .connect(duller())
    .connect(patch.delay(seconds - block))
    .connect(quieter)
    .connect(left);
  // Beside the loop: with two ways out of it, chance would say which of them is a block late.
  const right = left.connect(duller()).connect(patch.delay(seconds));
  const echoes = left.connect(patch.panner(-1)).connect(patch.gain());
  return right.connect(patch.panner(1)).connect(echoes);
};
