/*
 * Hands each block of input on the audio thread to a cutter, which obeys commands from the port
 * and sends its reports back through it.
 */
import { BlockCutter, type CaptureCommand, type CaptureOptions } from './multitrack/block-cutter.ts';

const QUANTUM = 128;

class CorvellanMultitrack extends AudioWorkletProcessor {
  readonly #cutter: BlockCutter;

  constructor({ processorOptions }: { processorOptions: CaptureOptions }) {
    super();
    // A block's buffers are transferred, not copied, so the cutter can't use them afterwards.
    this.#cutter = new BlockCutter(sampleRate, processorOptions, (report) =>
      this.port.postMessage(report, report.type === 'block' ? [...report.buffers] : []),
    );
    this.port.onmessage = ({ data }: MessageEvent<CaptureCommand>) => this.#cutter.obey(data);
  }

  process(inputs: Float32Array[][], outputs: Float32Array[][]): boolean {
    this.#cutter.capture(inputs, outputs[0]?.[0]?.length ?? QUANTUM, currentFrame);
    // False once stopped, which lets the browser drop the processor.
    return !this.#cutter.isStopped;
  }
}

registerProcessor('corvellan-multitrack', CorvellanMultitrack);
