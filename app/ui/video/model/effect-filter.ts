/*
 * Turns the active master effects into the primitives of one SVG filter. Each effect's recipe gets
 * the name of the picture so far and returns the name of its own result, which becomes the next
 * input, so the order of effects matters. The recipes append to one shared FilterChain, whose
 * length supplies the names. Time comes in as an argument, and moving effects are worked out from
 * it afresh, with no state kept between calls.
 */
import type { MasterEffects } from '../../program/model/effects.ts';
import type { Size } from '../../program/model/layer-media.ts';
import { type MasterEffectKind, masterEffectParamValue } from './effect-catalog.ts';
import { FilterChain, type FilterPrimitive, type Result } from './filter-chain.ts';
import { activeItems } from './master-effects.ts';
import { eachChannel, hexToUnitRgb } from './rgb.ts';

/** All that one effect is made of. */
type Making = Size & {
  readonly chain: FilterChain;
  /** The picture so far. */
  readonly input: Result;
  readonly value: (key: string) => number;
  /** A parameter that is a length, in pixels of this picture. */
  readonly length: (key: string) => number;
  /** Noise that looks the same on a picture of any size. */
  readonly noise: (across: number, down: number, seed?: number) => Result;
  /** Seconds of the wall clock, times the effect's speed: the same in every window. */
  readonly phase: number;
  readonly color: string;
};

/** The widths of the pictures that lengths and densities are given for. */
const [LENGTHS_AT, DENSITIES_AT] = [640, 1920];
/** The browser holds a seed as a 32-bit float: one as large as the wall clock would never change. */
const SEEDS = 10_000;

/** The filter that puts a chain of effects on a picture of this size, at a time in seconds since 1970. */
export function buildMasterEffectFilter(
  effects: MasterEffects,
  { width, height }: Size,
  seconds: number,
): readonly FilterPrimitive[] {
  const chain = new FilterChain();
  // Noise density counts per pixel, so a narrower picture needs more: at a width of 960 this is 2,
  // and 0.08 becomes 0.16.
  const finer = DENSITIES_AT / width;
  // SVG's own name for the unfiltered picture. With no active effect the list stays empty.
  let input = 'SourceGraphic';
  for (const item of activeItems(effects)) {
    const value = (key: string): number => masterEffectParamValue(item, key);
    // The recipe's result replaces the picture at amount 1; at 0.3 it is mixed as 0.3 of the
    // result and 0.7 of the picture before.
    const made = recipes[item.kind]({
      chain,
      input,
      width,
      height,
      value,
      // A radius of 5 is 10 pixels on a picture 1280 wide.
      length: (key) => (value(key) * width) / LENGTHS_AT,
      noise: (across, down, seed = 4) => chain.noise(across * finer, down * finer, seed),
      phase: seconds * item.speed,
      color: item.color,
    });
    // Mixing takes longer than most effects.
    input = item.amount === 1 ? made : chain.arithmetic(made, input, { k2: item.amount, k3: 1 - item.amount });
  }
  // SVG shows the result of the last primitive, so a recipe must add its final step last.
  return chain.primitives;
}

/**
 * Down is positive in SVG, so 90 degrees points downwards.
 */
const toward = (degrees: number, distance: number): readonly [x: number, y: number] => {
  const radians = (degrees * Math.PI) / 180;
  return [distance * Math.cos(radians), distance * Math.sin(radians)];
};

const channelsOf = ({ value }: Making) => [value('red'), value('green'), value('blue')] as const;
const grey = ({ chain, input }: Making): Result => chain.saturate(input, 0);
const saturated = ({ chain, input, value }: Making): Result => chain.saturate(input, value('saturation'));

function noisy({ chain, input, value, noise }: Making, across: number): Result {
  const level = value('noise');
  const pattern = noise(across, value('density'), value('seed'));
  // The weights keep middle grey in place where the noise is 0.5: level 0.2 gives 0.9 * 0.5 + 0.2
  // * 0.5 - 0.05 = 0.5.
  return chain.arithmetic(input, pattern, { k2: 1 - 0.5 * level, k3: level, k4: -0.25 * level });
}

/** A lamp over a flat picture: the lower it hangs, the sooner its light falls off. */
function lit({ chain, input, value, width, height }: Making, color: string, [right, down] = toward(0, 0)): Result {
  // The offsets are shares of the picture, like the focus. At 640 by 360, focus 0.5 and radius 0.3
  // put the lamp at 320, 180, 192.
  const lamp = { x: width * (value('x') + right), y: height * (value('y') + down), z: width * value('radius') };
  // A scale of 0 flattens the surface, which would otherwise take its relief from the picture's
  // alpha.
  const surface = { in: input, surfaceScale: 0, diffuseConstant: value('brightness'), 'lighting-color': color };
  const light = chain.add('feDiffuseLighting', surface, [{ tag: 'fePointLight', attributes: lamp }]);
  // Multiplies picture by light: where the light is 1 the picture keeps its level, and it darkens
  // as the light falls.
  return chain.arithmetic(input, light, { k1: 1 });
}

/**
 * Keyed by kind, so a new kind does not compile without a recipe.
 */
const recipes: Readonly<Record<MasterEffectKind, (making: Making) => Result>> = {
  mono(making) {
    const weights = channelsOf(making);
    // Dividing by the sum keeps white white. Three weights of 0 would divide by zero; with 1
    // instead, the picture turns black.
    const sum = weights[0] + weights[1] + weights[2] || 1;
    const row = eachChannel((channel) => weights[channel] / sum);
    return making.chain.matrix(making.input, row, row, row);
  },
  sepia({ chain, input, value }) {
    const [red, blue] = [value('red'), value('blue')];
    return chain.matrix(
      input,
      [0.393 * red, 0.769 * red, 0.189 * red],
      [0.349, 0.686, 0.168],
      [0.272 * blue, 0.534 * blue, 0.131 * blue],
    );
  },
  vivid: saturated,
  muted: saturated,
  exposure: ({ chain, input, value }) => chain.linear(input, value('gain'), value('lift')),
  // The intercept keeps the pivot still: contrast 1.8 at pivot 0.5 gives 0.5 * 1.8 - 0.4 = 0.5.
  contrast: ({ chain, input, value }) =>
    chain.linear(input, value('contrast'), value('pivot') * (1 - value('contrast'))),
  invert(making) {
    // A share of 1 swaps black and white; 0.5 sends both to the same grey.
    const black = channelsOf(making);
    const white = eachChannel((channel) => 1 - black[channel]);
    return making.chain.between(making.input, black, white);
  },
  hue: ({ chain, input, value }) =>
    chain.add('feColorMatrix', { in: input, type: 'hueRotate', values: value('angle') }),
  duotone(making) {
    const tint = hexToUnitRgb(making.color);
    const at = (level: string) => eachChannel((channel) => tint[channel] * making.value(level));
    return making.chain.between(grey(making), at('low'), at('high'));
  },
  noir: (making) => making.chain.linear(grey(making), making.value('contrast'), making.value('lift')),
  warm: (making) => making.chain.gain(making.input, channelsOf(making), [0.04, 0.01, 0]),
  cool: (making) => making.chain.gain(making.input, channelsOf(making), [0, 0.02, 0.04]),
  fade: ({ chain, input, value }) => chain.linear(input, value('contrast'), value('lift')),
  // Repeating the edge pixels keeps the border from fading into the transparency outside.
  blur: ({ chain, input, length }) => chain.blur(input, length('radius'), 'duplicate'),
  glow: ({ chain, input, length }) => chain.screen(input, chain.blur(input, length('radius'))),
  sharpen({ chain, input, value }) {
    const side = -value('detail');
    // The weights add up to 1, so flat areas keep their level: detail 1 gives 5 in the middle and
    // four times -1.
    return chain.convolve(input, [0, side, 0, side, 1 - 4 * side, side, 0, side, 0]);
  },
  edges({ chain, input, value }) {
    // The weights add up to 0: flat areas come out black, and screening with black changes
    // nothing.
    const kernel = [-1, -1, -1, -1, 8, -1, -1, -1, -1].map((weight) => weight * value('detail'));
    return chain.screen(input, chain.convolve(input, kernel));
  },
  emboss({ chain, input, value }) {
    const [x, y] = toward(value('angle'), Math.SQRT2 * value('detail'));
    // Opposite weights cancel around the middle 1. Angle 45 and detail 1 give x = y = 1, so the
    // rows are -2 -1 0, -1 1 1 and 0 1 2.
    return chain.convolve(input, [-x - y, -y, x - y, -x, 1, x, y - x, y, x + y], value('bias'));
  },
  posterize: ({ chain, input, value }) => chain.steps(input, value('levels')),
  threshold(making) {
    const cutoff = making.value('cutoff');
    // Two steps cut exactly at one half. Other cutoffs use a slope so steep that black turns to
    // white within 1/255.
    return cutoff === 0.5 ? making.chain.steps(grey(making), 2) : making.chain.linear(grey(making), 255, -255 * cutoff);
  },
  rgb: ({ chain, input, value, length }) => chain.split(input, ...toward(value('angle'), length('distance'))),
  // The distance swings by the amplitude either way: the defaults run from 0 to 6 before scaling.
  prism: ({ chain, input, value, length, phase }) =>
    chain.split(input, ...toward(value('angle'), length('distance') + Math.sin(2 * phase) * length('amplitude'))),
  glitch({ chain, input, value, length, noise, phase }) {
    // The pattern holds until the product passes a whole number: phase 12.3 at rate 5 is 61.5, so
    // seed 62.
    const seed = (Math.floor(phase * value('rate')) % SEEDS) + 1;
    return chain.displace(input, noise(0.001, value('frequency'), seed), length('amplitude'), 'A');
  },
  ripple({ chain, input, value, length, noise, phase }) {
    const density = value('frequency');
    // Sine and cosine keep the two densities from turning back together. The lowest frequency,
    // 0.005, stays above 0 after the swing of 0.004.
    const water = noise(density + 0.004 * Math.sin(phase), density + 0.004 * Math.cos(phase));
    return chain.displace(input, water, length('amplitude'));
  },
  wave: ({ chain, input, value, length, noise, phase }) =>
    chain.displace(input, noise(0.004, value('frequency') + 0.003 * Math.sin(1.5 * phase)), length('amplitude')),
  // The default rates of 19 and 23 differ, so the path does not simply go back and forth along one
  // line.
  shake: ({ chain, input, value, length, phase }) =>
    chain.offset(
      input,
      Math.sin(phase * value('rateX')) * length('horizontal'),
      Math.cos(phase * value('rateY')) * length('vertical'),
    ),
  grain: (making) => noisy(making, making.value('density')),
  // A density of 0 across leaves the noise changing only downwards, which draws lines.
  scanlines: (making) => noisy(making, 0),
  vignette: (making) => lit(making, '#ffffff'),
  spotlight: (making) => lit(making, making.color),
  // The lamp swings to both sides of the focus and crosses it where the sine is 0.
  sweep: (making) =>
    lit(making, making.color, toward(making.value('angle'), making.value('travel') * Math.sin(making.phase))),
  // Held at 0 because a deep pulse on a low base would give a negative slope.
  pulse: ({ chain, input, value, phase }) =>
    chain.linear(input, Math.max(0, value('level') + value('amplitude') * Math.sin(phase * value('rate')))),
};
