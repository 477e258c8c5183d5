import { BLOCKS_LATE, EFFECT_BLOCK } from '../../../shared/vst3-request.ts';
import type { HostedEffectControl, HostedEffectReport } from '../../audio/plugins/hosted-effect.ts';

/** Frames that a block has for its way through the host. */
const PATH_FRAMES = BLOCKS_LATE * EFFECT_BLOCK;
const FADE_SECONDS = 0.015;
const FADED_MS = 200;
const SPARE_SECONDS = 0.04;

/** Who plays the blocks of the port until that fails, and hears when some come too late. */
export type BlockPlayer = {
  connect(port: MessagePort): Promise<void>;
  onFailure(problem: unknown): void;
  onLate(): void;
};

/** A strip's way past its plug-ins, or through them. Most strips have none, and cost one node. */
export class Vst3Path {
  readonly output: GainNode;
  /** In seconds, and a whole number of samples. */
  latency = 0;
  readonly #input: AudioNode;
  #dry: GainNode | undefined;
  #wet: { readonly node: AudioWorkletNode; readonly gain: GainNode } | undefined;
  #player: BlockPlayer | undefined;

  constructor(input: AudioNode) {
    this.#input = input;
    this.output = new GainNode(input.context, { channelCount: 2, channelCountMode: 'explicit' });
    input.connect(this.output);
  }

  /** Needs the processor's script. `latency`: that of the plug-ins, in samples. */
  run(player: BlockPlayer, latency: number): void {
    const { context } = this.output;
    this.#player = player;
    this.latency = (PATH_FRAMES + latency) / context.sampleRate;
    if (!this.#wet) {
      const node = new AudioWorkletNode(context, 'corvellan-vst3', { outputChannelCount: [2] });
      node.port.onmessage = (_: MessageEvent<HostedEffectReport>) => this.#player?.onLate();
      this.#wet = { node, gain: new GainNode(context, { gain: 0 }) };
      this.#input.connect(node).connect(this.#wet.gain).connect(this.output);
      // It is silent until its first block is due.
      this.#fade(1, context.currentTime + this.latency + SPARE_SECONDS);
    }
    const { port1, port2 } = new MessageChannel();
    this.#tell({ type: 'line', port: port1 }, port1);
    this.#tell({ type: 'latency', value: latency });
    this.#tell({ type: 'enabled', value: true });
    player.connect(port2).catch((problem) => this.#fail(player, problem));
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
      wet.node.port.postMessage({ type: 'stop' } satisfies HostedEffectControl);
      this.#unplug(wet.node);
      wet.gain.disconnect();
    }, FADED_MS);
  }

  close(): void {
    this.pass();
    this.#unplug(this.#dry ?? this.output);
    this.output.disconnect();
  }

  /** The processor goes on with the dry sound, as late as before: the strips stay together. */
  #fail(player: BlockPlayer, problem: unknown): void {
    if (player !== this.#player) return;
    this.#player = undefined;
    this.#tell({ type: 'enabled', value: false });
    player.onFailure(problem);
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

  #tell(message: HostedEffectControl, ...ports: readonly MessagePort[]): void {
    this.#wet?.node.port.postMessage(message, [...ports]);
  }

  #unplug(node: AudioNode): void {
    try {
      this.#input.disconnect(node);
    } catch {
      // A strip that closes has let go of everything already.
    }
  }
}
