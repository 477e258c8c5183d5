import { glide } from './glide.ts';

const GLIDE = 0.015;

/**
 * Places a strip between left and right. A stereo one folds the side that it leaves into the other, as the browser's own
 * panner does. A mono one has the same sound on both sides, which would add up to twice as much: it keeps its power.
 */
export class StripPanner {
  readonly output: ChannelMergerNode;
  readonly #sides: ChannelSplitterNode;
  /** Left to left and right, then right to left and right. A way that was never needed isn't there. */
  readonly #ways: (GainNode | undefined)[] = [];

  /** `stereo`: carries two channels, also of a mono voice. */
  constructor(stereo: AudioNode) {
    const { context } = stereo;
    this.#sides = new ChannelSplitterNode(context, { numberOfOutputs: 2 });
    this.output = new ChannelMergerNode(context, { numberOfInputs: 2 });
    stereo.connect(this.#sides);
  }

  /** From -1, left, to 1. */
  set(pan: number, isMono: boolean): void {
    for (const [index, level] of (isMono ? monoLevels(pan) : stereoLevels(pan)).entries()) {
      const way = this.#ways[index] ?? (level === 0 ? undefined : this.#open(index));
      this.#ways[index] = way;
      if (way) glide(way.context, way.gain, level, GLIDE);
    }
  }

  #open(index: number): GainNode {
    const { context } = this.output;
    const way = new GainNode(context);
    this.#sides.connect(way, index >> 1).connect(this.output, 0, index % 2);
    // It comes in softly, unless nobody has listened yet.
    if (context.currentTime > 0) glide(context, way.gain, 0, GLIDE);
    return way;
  }
}

type Levels = readonly [number, number, number, number];

function monoLevels(pan: number): Levels {
  const angle = ((pan + 1) * Math.PI) / 4;
  return [Math.SQRT2 * Math.cos(angle), 0, 0, Math.SQRT2 * Math.sin(angle)];
}

function stereoLevels(pan: number): Levels {
  const angle = (Math.abs(pan) * Math.PI) / 2;
  const [stays, crosses] = [Math.cos(angle), Math.sin(angle)];
  return pan > 0 ? [stays, crosses, 0, 1] : [1, 0, crosses, stays];
}
