/*
 * Runs a hosted effect on the audio thread. Port messages either hand the line its port or go to
 * the effect, which renders the first input into the first output.
 */
import { HostedEffect, type HostedEffectControl } from './plugins/hosted-effect.ts';
import { PluginLine } from './plugins/plugin-line.ts';

class Vst3Processor extends AudioWorkletProcessor {
  /**
   * The arrow reads #effect only when an answer arrives, so the line can be built before the
   * effect that takes it.
   */
  readonly #line: PluginLine = new PluginLine((answer) => this.#effect.hear(answer));
  readonly #effect = new HostedEffect(this.#line, (report) => this.port.postMessage(report));

  constructor() {
    super();
    this.port.onmessage = ({ data }: MessageEvent<HostedEffectControl>) =>
      data.type === 'line' ? this.#line.connect(data.port) : this.#effect.hear(data);
  }

  process([input = []]: Float32Array[][], [output = []]: Float32Array[][]): boolean {
    return this.#effect.render(input, output);
  }
}

registerProcessor('corvellan-vst3', Vst3Processor);
