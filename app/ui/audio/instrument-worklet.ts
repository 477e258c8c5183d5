import { InstrumentBridge } from './plugins/instrument-bridge.ts';

class InstrumentProcessor extends AudioWorkletProcessor {
  readonly #bridge = new InstrumentBridge(sampleRate, (message) => this.port.postMessage(message));

  constructor() {
    super();
    this.port.onmessage = ({ data }) => this.#bridge.hear(data);
  }

  process(_: Float32Array[][], [output = []]: Float32Array[][]): boolean {
    return this.#bridge.render(output, currentFrame);
  }
}

registerProcessor('corvellan-instrument', InstrumentProcessor);
