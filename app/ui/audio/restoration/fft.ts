/** The radix-2 Fourier transform of a size that is a power of two, in place. */
export class FFT {
  readonly #reversed: Uint32Array;
  readonly #cos: Float64Array;
  readonly #sin: Float64Array;

  constructor(size: number) {
    this.#reversed = new Uint32Array(size);
    for (let index = 1; index < size; index++) {
      // Built from the entry for half the index. With size 8, index 3 (011) takes entry 1, which
      // is 4, halves it to 2 and adds 4 for its odd bit: 6 (110).
      this.#reversed[index] = ((this.#reversed[index >> 1] ?? 0) >> 1) | (index & 1 ? size >> 1 : 0);
    }
    this.#cos = Float64Array.from({ length: size / 2 }, (_, k) => Math.cos((2 * Math.PI * k) / size));
    this.#sin = Float64Array.from({ length: size / 2 }, (_, k) => Math.sin((2 * Math.PI * k) / size));
  }

  transform(re: Float64Array, im: Float64Array, inverse = false): void {
    const size = this.#reversed.length;
    // Only the inverse is scaled, so a transform and its inverse give back the input.
    this.#reorder(re, inverse ? 1 / size : 1);
    this.#reorder(im, inverse ? 1 / size : 1);
    for (let half = 1; half < size; half *= 2) {
      for (let k = 0; k < half; k++) {
        // The tables hold half a turn in size / 2 steps. For size 8, half 2 and k 1 this is entry
        // 2, a quarter turn.
        const turn = (k * size) / (2 * half);
        const cos = this.#cos[turn] ?? 0;
        const sin = (inverse ? 1 : -1) * (this.#sin[turn] ?? 0);
        for (let a = k, b = k + half; a < size; a += 2 * half, b += 2 * half) {
          const turnedRe = cos * (re[b] ?? 0) - sin * (im[b] ?? 0);
          const turnedIm = cos * (im[b] ?? 0) + sin * (re[b] ?? 0);
          // Place b is written first, since both results need the old value at a.
          re[b] = (re[a] ?? 0) - turnedRe;
          im[b] = (im[a] ?? 0) - turnedIm;
          re[a] = (re[a] ?? 0) + turnedRe;
          im[a] = (im[a] ?? 0) + turnedIm;
        }
      }
    }
  }

  #reorder(values: Float64Array, scale: number): void {
    for (let index = 0; index < values.length; index++) {
      const other = this.#reversed[index] ?? 0;
      // Each pair is swapped once, from its lower index. An index that is its own mirror must
      // still pass, or it would miss the scale.
      if (other < index) continue;
      const value = values[index] ?? 0;
      values[index] = (values[other] ?? 0) * scale;
      values[other] = value * scale;
    }
  }
}
