/*
 * Hosts an instrument on the audio thread: messages from the page reach it through the port, its
 * reports go back the same way, and each block is rendered into the first output.
 */
import { HostedInstrument, type HostedInstrumentControl } from './plugins/hosted-instrument.ts';
import { PluginLine } from './plugins/plugin-line.ts';

class InstrumentProcessor extends AudioWorkletProcessor {
  /**
   * Created before the instrument, which takes it. The callback looks the instrument up only when
   * an answer comes.
   */
  readonly #line: PluginLine = new PluginLine((answer) => this.#instrument.hear(answer));
  readonly #instrument = new HostedInstrument(sampleRate, this.#line, (report) => this.port.postMessage(report));

  constructor() {
    super();
    this.port.onmessage = ({ data }: MessageEvent<HostedInstrumentControl>) =>
      data.type === 'line' ? this.#line.connect(data.port) : this.#instrument.hear(data);
  }

  process(_: Float32Array[][], [output = []]: Float32Array[][]): boolean {
    return this.#instrument.render(output, currentFrame);
  }
}

registerProcessor('corvellan-instrument', InstrumentProcessor);
