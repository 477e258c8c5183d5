/** A third of a second: enough to tell pitches apart, and short beside the gaps that a busy computer leaves. */
const SAMPLES = 16_384;

/** Tells how loud each pitch is in a mix, in dB. */
export class MixEar {
  readonly #analyser: AnalyserNode;
  readonly #sound = new Float32Array(SAMPLES);

  constructor(mix: AudioNode) {
    this.#analyser = new AnalyserNode(mix.context, { fftSize: SAMPLES });
    mix.connect(this.#analyser);
  }

  listen(pitches: readonly number[]): readonly number[] {
    this.#analyser.getFloatTimeDomainData(this.#sound);
    return pitches.map((pitch) => this.#levelOf(pitch));
  }

  /** One bin of a Fourier transform, behind a window that keeps the neighbours out. */
  #levelOf(pitch: number): number {
    const step = (2 * Math.PI * pitch) / this.#analyser.context.sampleRate;
    let [real, imaginary] = [0, 0];
    for (const [place, sample] of this.#sound.entries()) {
      const shaped = sample * (1 - Math.cos((2 * Math.PI * place) / SAMPLES));
      real += shaped * Math.cos(step * place);
      imaginary += shaped * Math.sin(step * place);
    }
    return 20 * Math.log10(Math.max(1e-6, (2 * Math.hypot(real, imaginary)) / SAMPLES));
  }
}
