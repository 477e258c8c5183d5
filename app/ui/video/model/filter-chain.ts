import { eachChannel, type Rgb } from './rgb.ts';

type Attributes = Readonly<Record<string, string | number>>;

/** An element of an SVG filter. */
export type FilterPrimitive = {
  readonly tag: string;
  readonly attributes: Attributes;
  readonly children?: readonly FilterPrimitive[];
};

/** The name under which a primitive leaves its picture to later ones. */
export type Result = string;

type Row = readonly [red: number, green: number, blue: number, offset?: number];

/** Collects the primitives of one filter. Each step takes the names of its inputs and gives that of its result. */
export class FilterChain {
  readonly primitives: FilterPrimitive[] = [];

  add(tag: string, attributes: Attributes, children?: readonly FilterPrimitive[]): Result {
    const result = `fx${this.primitives.length}`;
    this.primitives.push({ tag, attributes: { ...attributes, result }, children });
    return result;
  }

  /** A row for red, green and blue. */
  matrix(input: Result, ...rows: readonly [Row, Row, Row]): Result {
    const values = [...rows.flatMap(([red, green, blue, offset = 0]) => [red, green, blue, 0, offset]), 0, 0, 0, 1, 0];
    return this.add('feColorMatrix', { in: input, type: 'matrix', values: values.join(' ') });
  }

  gain(input: Result, [red, green, blue]: Rgb, offsets: Rgb = [0, 0, 0]): Result {
    return this.matrix(input, [red, 0, 0, offsets[0]], [0, green, 0, offsets[1]], [0, 0, blue, offsets[2]]);
  }

  saturate(input: Result, values: number): Result {
    return this.add('feColorMatrix', { in: input, type: 'saturate', values });
  }

  linear(input: Result, slope: number, intercept = 0): Result {
    return this.#transfer(input, () => ({ type: 'linear', slope, intercept }));
  }

  /** Black becomes one colour, white the other. */
  between(input: Result, black: Rgb, white: Rgb): Result {
    return this.#transfer(input, (channel) => ({ type: 'table', tableValues: `${black[channel]} ${white[channel]}` }));
  }

  steps(input: Result, levels: number): Result {
    const tableValues = Array.from({ length: levels }, (_, level) => level / (levels - 1)).join(' ');
    return this.#transfer(input, () => ({ type: 'discrete', tableValues }));
  }

  blur(input: Result, stdDeviation: number, edgeMode = 'none'): Result {
    return this.add('feGaussianBlur', { in: input, stdDeviation, edgeMode });
  }

  convolve(input: Result, kernel: readonly number[], bias = 0): Result {
    const kernelMatrix = kernel.join(' ');
    // Left to the browser, the divisor is the kernel's sum: where that is nought but for rounding, a tiny one.
    const fixed = { order: 3, divisor: 1, preserveAlpha: 'true', edgeMode: 'duplicate' };
    return this.add('feConvolveMatrix', { in: input, kernelMatrix, bias, ...fixed });
  }

  screen(input: Result, other: Result): Result {
    return this.add('feBlend', { in: input, in2: other, mode: 'screen' });
  }

  offset(input: Result, dx: number, dy: number): Result {
    return this.add('feOffset', { in: input, dx, dy });
  }

  /** `k1` weighs the product of the two, `k2` and `k3` each by itself; `k4` is added. */
  arithmetic(input: Result, other: Result, weights: Attributes): Result {
    return this.add('feComposite', { in: input, in2: other, operator: 'arithmetic', ...weights });
  }

  noise(across: number, down: number, seed: number): Result {
    return this.add('feTurbulence', { type: 'fractalNoise', baseFrequency: `${across} ${down}`, numOctaves: 1, seed });
  }

  displace(input: Result, noise: Result, scale: number, yChannelSelector = 'G'): Result {
    return this.add('feDisplacementMap', { in: input, in2: noise, scale, xChannelSelector: 'R', yChannelSelector });
  }

  /** The three channels drawn apart: red one way, blue the other. */
  split(input: Result, dx: number, dy: number): Result {
    const only = (kept: number): Result =>
      this.gain(
        input,
        eachChannel((channel) => Number(channel === kept)),
      );
    const [red, green, blue] = [this.offset(only(0), dx, dy), only(1), this.offset(only(2), -dx, -dy)];
    return this.arithmetic(this.arithmetic(red, green, { k2: 1, k3: 1 }), blue, { k2: 1, k3: 1 });
  }

  #transfer(input: Result, attributesOf: (channel: 0 | 1 | 2) => Attributes): Result {
    const functions = ([0, 1, 2] as const).map((channel) => ({
      tag: `feFunc${'RGB'[channel]}`,
      attributes: attributesOf(channel),
    }));
    return this.add('feComponentTransfer', { in: input }, functions);
  }
}
