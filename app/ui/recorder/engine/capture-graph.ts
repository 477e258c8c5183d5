import type { RecordingTrack } from '../../../shared/take-manifest.ts';
import type { CaptureCommand, CaptureOptions, CaptureReport } from '../../audio/multitrack/block-cutter.ts';
import { LONGEST_DELAY } from '../../mixer/engine/paths.ts';

export type RecordingSource = RecordingTrack & { readonly node: AudioNode };

/** The latency of the latest source. Not a number where one of them has none that a delay line could make up for. */
export const alignmentOf = (sources: readonly RecordingSource[]): number =>
  Math.max(0, ...sources.map(({ latency = 0 }) => (latency >= 0 && latency <= LONGEST_DELAY ? latency : Number.NaN)));

type Listeners = { report(report: CaptureReport): void; fail(): void };

/** Listens to the sources, each delayed until it is as late as the latest. It changes nothing of what the room hears. */
export class CaptureGraph {
  readonly #processor: AudioWorkletNode;
  readonly #links: (readonly [from: AudioNode, to: AudioNode])[] = [];

  /** The processor's module must be loaded. */
  constructor(context: BaseAudioContext, sources: readonly RecordingSource[], { report, fail }: Listeners) {
    this.#processor = new AudioWorkletNode(context, 'corvellan-multitrack', {
      numberOfInputs: sources.length,
      outputChannelCount: [1],
      processorOptions: { widths: sources.map(({ channels }) => channels) } satisfies CaptureOptions,
    });
    this.#processor.port.onmessage = ({ data }: MessageEvent<CaptureReport>) => report(data);
    this.#processor.onprocessorerror = fail;
    try {
      this.#connect(context, sources);
    } catch (problem) {
      this.close();
      throw problem;
    }
  }

  tell(command: CaptureCommand): void {
    this.#processor.port.postMessage(command);
  }

  close(): void {
    this.tell('stop');
    this.#processor.onprocessorerror = null;
    this.#processor.port.onmessage = null;
    this.#processor.port.close();
    for (const [from, to] of this.#links) {
      try {
        from.disconnect(to);
      } catch {
        // Its strip has gone already.
      }
    }
  }

  #connect(context: BaseAudioContext, sources: readonly RecordingSource[]): void {
    const { sampleRate } = context;
    // Only what leads to the destination is sure to be run.
    this.#link(this.#link(this.#processor, new GainNode(context, { gain: 0 })), context.destination);
    const latest = Math.round(alignmentOf(sources) * sampleRate);
    for (const [input, { node, latency = 0 }] of sources.entries()) {
      // Whole frames: a delay between two would spread each sample over both.
      const delayTime = (latest - Math.round(latency * sampleRate)) / sampleRate;
      const maxDelayTime = Math.min(delayTime + 0.01, LONGEST_DELAY - 1e-6);
      const aligned = delayTime > 0 ? this.#link(node, new DelayNode(context, { maxDelayTime, delayTime })) : node;
      this.#link(aligned, this.#processor, input);
    }
  }

  #link(from: AudioNode, to: AudioNode, input = 0): AudioNode {
    from.connect(to, 0, input);
    this.#links.push([from, to]);
    return to;
  }
}
