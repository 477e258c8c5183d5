import { VstBridge } from './plugins/vst-bridge.ts';

class Vst3Processor extends AudioWorkletProcessor {
  readonly #bridge = new VstBridge((message) => this.port.postMessage(message));

  constructor() {
    super();
    this.port.onmessage = ({ data }) => this.#bridge.hear(data);
  }

  process([input = []]: Float32Array[][], [output = []]: Float32Array[][]): boolean {
    return this.#bridge.render(input, output);
  }
}

registerProcessor('corvellan-vst3', Vst3Processor);
