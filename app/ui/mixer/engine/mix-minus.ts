import type { AudioChannel } from '../model/channel.ts';
import type { AudioMaster } from '../model/master.ts';
import type { AudioRouting } from '../model/routing.ts';
import { returnLevels } from '../model/signal-flow.ts';
import type { ChannelStrip } from './channel-strip.ts';
import { glide } from './glide.ts';
import { type Path, Paths } from './paths.ts';

/** The mix without one guest, who would otherwise hear themselves late. */
export class MixMinusReturn {
  readonly output: GainNode;
  readonly #guestId: string;
  readonly #sends = new Paths();

  constructor(context: BaseAudioContext, guestId: string) {
    this.#guestId = guestId;
    this.output = new GainNode(context);
  }

  update(
    channels: readonly AudioChannel[],
    strips: ReadonlyMap<string, ChannelStrip>,
    master: AudioMaster,
    routing: AudioRouting,
  ): void {
    const sends = new Map<string, Path>();
    for (const [id, level] of returnLevels(this.#guestId, channels, routing)) {
      const from = strips.get(id)?.fader;
      if (from) sends.set(id, { from, to: this.output, level, delay: 0 });
    }
    this.#sends.set(sends);
    glide(this.output.context, this.output.gain, master.mute ? 0 : master.fader, 0.02);
  }

  close(): void {
    this.#sends.close();
    this.output.disconnect();
  }
}
