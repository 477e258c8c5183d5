import { InstrumentBridge, type InstrumentBridgeControl } from './plugins/instrument-bridge.ts';
import { PluginLine } from './plugins/plugin-line.ts';

class InstrumentProcessor extends AudioWorkletProcessor {
  readonly #line: PluginLine = new PluginLine((answer) => this.#bridge.hear(answer));
  readonly #bridge = new InstrumentBridge(sampleRate, this.#line, (report) => this.port.postMessage(report));

  constructor() {
    super();
    this.port.onmessage = ({ data }: MessageEvent<InstrumentBridgeControl>) =>
      data.type === 'line' ? this.#line.connect(data.port) : this.#bridge.hear(data);
  }

  process(_: Float32Array[][], [output = []]: Float32Array[][]): boolean {
    return this.#bridge.render(output, currentFrame);
  }
}

registerProcessor('corvellan-instrument', InstrumentProcessor);
