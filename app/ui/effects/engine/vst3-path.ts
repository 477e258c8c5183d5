import { BLOCKS_LATE, EFFECT_BLOCK } from '../../../shared/vst3-request.ts';
import type { Vst3BlockMessage, Vst3BridgeControl } from '../../audio/plugins/vst-bridge.ts';

/** Frames that a block has for its way through the host. */
const BRIDGE_FRAMES = BLOCKS_LATE * EFFECT_BLOCK;
const MOST_ON_THEIR_WAY = 6;
const FADE_SECONDS = 0.015;
const FADED_MS = 200;
const SPARE_SECONDS = 0.04;

/** Who plays the blocks, and hears when that has failed. */
export type BlockPlayer = { play(pcm: Float32Array): Promise<Float32Array>; onFailure(problem: unknown): void };

/** A strip's way past its plug-ins, or through them. Most strips have none, and cost one node. */
export class Vst3Path {
  readonly output: GainNode;
  /** In seconds, and a whole number of samples. */
  latency = 0;
  readonly #input: AudioNode;
  #dry: GainNode | undefined;
  #wet: { readonly node: AudioWorkletNode; readonly gain: GainNode } | undefined;
  /** Answers to blocks that were sent before it changed are dropped. */
  #player: BlockPlayer | undefined;
  #onTheirWay = 0;

  constructor(input: AudioNode) {
    this.#input = input;
    this.output = new GainNode(input.context, { channelCount: 2, channelCountMode: 'explicit' });
    input.connect(this.output);
  }

  /** Needs the processor's script. `latency`: that of the plug-ins, in samples. */
  run(player: BlockPlayer, latency: number): void {
    const { context } = this.output;
    this.#player = player;
    this.latency = (BRIDGE_FRAMES + latency) / context.sampleRate;
    if (!this.#wet) {
      const node = new AudioWorkletNode(context, 'corvellan-vst3', { outputChannelCount: [2] });
      node.port.onmessage = ({ data }) => void this.#pump(data);
      this.#wet = { node, gain: new GainNode(context, { gain: 0 }) };
      this.#input.connect(node).connect(this.#wet.gain).connect(this.output);
      // It is silent until its first block is due.
      this.#fade(1, context.currentTime + this.latency + SPARE_SECONDS);
    }
    this.#tell({ type: 'latency', value: latency });
    this.#tell({ type: 'enabled', value: true });
  }

  /** Dry again, and without delay. */
  pass(): void {
    const wet = this.#wet;
    if (!wet) return;
    this.#tell({ type: 'enabled', value: false });
    this.#fade(0, this.output.context.currentTime);
    this.#wet = undefined;
    this.#player = undefined;
    this.latency = 0;
    setTimeout(() => {
      wet.node.port.postMessage({ type: 'stop' } satisfies Vst3BridgeControl);
      this.#unplug(wet.node);
      wet.gain.disconnect();
    }, FADED_MS);
  }

  close(): void {
    this.pass();
    this.#unplug(this.#dry ?? this.output);
    this.output.disconnect();
  }

  async #pump({ id, pcm }: Vst3BlockMessage): Promise<void> {
    const player = this.#player;
    if (!player || this.#onTheirWay >= MOST_ON_THEIR_WAY) return;
    this.#onTheirWay += 1;
    try {
      const played = await player.play(pcm);
      if (player === this.#player) this.#tell({ type: 'audio', id, pcm: played });
    } catch (problem) {
      if (player !== this.#player) return;
      // The processor goes on with the dry sound, as late as before: the strips stay together.
      this.#player = undefined;
      this.#tell({ type: 'enabled', value: false });
      player.onFailure(problem);
    } finally {
      this.#onTheirWay -= 1;
    }
  }

  #fade(wet: 0 | 1, at: number): void {
    const { context } = this.output;
    if (!this.#dry) {
      this.#dry = new GainNode(context);
      this.#input.connect(this.#dry).connect(this.output);
      this.#unplug(this.output);
    }
    this.#dry.gain.cancelAndHoldAtTime(context.currentTime).setTargetAtTime(1 - wet, at, FADE_SECONDS);
    this.#wet?.gain.gain.cancelAndHoldAtTime(context.currentTime).setTargetAtTime(wet, at, FADE_SECONDS);
  }

  #tell(message: Vst3BridgeControl): void {
    this.#wet?.node.port.postMessage(message);
  }

  #unplug(node: AudioNode): void {
    try {
      this.#input.disconnect(node);
    } catch {
      // A strip that closes has let go of everything already.
    }
  }
}
