/*
 * Plays captured blocks on the audio thread: they come in over the port, are stored by the input,
 * and leave through the node's outputs until a stop message arrives.
 */
import type { CapturePortMessage } from '../../shared/native-capture.ts';
import { WindowsInput, type WindowsInputOptions } from './windows-input.ts';

class WindowsInputProcessor extends AudioWorkletProcessor {
  readonly #input: WindowsInput;
  #isRunning = true;

  constructor({ processorOptions }: { processorOptions: WindowsInputOptions }) {
    super();
    this.#input = new WindowsInput(processorOptions, sampleRate);
    this.port.onmessage = ({ data }: MessageEvent<CapturePortMessage | { readonly stop: true }>) => {
      if ('stop' in data) this.#isRunning = false;
      const ack = 'stop' in data ? undefined : this.#input.hear(data);
      // A block that was turned away gets no answer.
      if (ack) this.port.postMessage(ack);
    };
  }

  process(_: Float32Array[][], banks: Float32Array[][]): boolean {
    if (this.#isRunning) this.#input.render(banks);
    // False after a stop tells the browser that it need not keep the processor alive.
    return this.#isRunning;
  }
}

registerProcessor('corvellan-windows-input', WindowsInputProcessor);
