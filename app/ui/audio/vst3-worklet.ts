import { PluginLine } from './plugins/plugin-line.ts';
import { type Vst3BridgeControl, VstBridge } from './plugins/vst-bridge.ts';

class Vst3Processor extends AudioWorkletProcessor {
  readonly #line: PluginLine = new PluginLine((answer) => this.#bridge.hear(answer));
  readonly #bridge = new VstBridge(this.#line, (report) => this.port.postMessage(report));

  constructor() {
    super();
    this.port.onmessage = ({ data }: MessageEvent<Vst3BridgeControl>) =>
      data.type === 'line' ? this.#line.connect(data.port) : this.#bridge.hear(data);
  }

  process([input = []]: Float32Array[][], [output = []]: Float32Array[][]): boolean {
    return this.#bridge.render(input, output);
  }
}

registerProcessor('corvellan-vst3', Vst3Processor);
