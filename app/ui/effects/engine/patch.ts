import { filterQ } from '../../../shared/filter-q.ts';

/** A number, or how it follows from an effect's values. */
export type Amount<Values> = number | ((values: Values) => number);

/** The time constant with which a turned knob arrives. */
const GLIDE_SECONDS = 0.015;
/** Of a delay: one that moved faster would be heard backwards. */
const DELAY_GLIDE_SECONDS = 0.1;
const waveShapes = ['sine', 'triangle', 'square'] as const;

/**
 * The nodes of one effect. Whatever a recipe gives as a function of the values follows them, gliding, while the sound
 * goes on; what it asks for by `fixed` is built in, and another answer needs another patch.
 */
export class Patch<Values> {
  readonly context: BaseAudioContext;
  #values: Values;
  readonly #nodes: AudioNode[] = [];
  readonly #sources: AudioScheduledSourceNode[] = [];
  readonly #followers: {
    readonly parameter: AudioParam;
    readonly read: (values: Values) => number;
    readonly glide: number;
    aim: number;
  }[] = [];
  readonly #conditions: ((values: Values) => boolean)[] = [];

  constructor(context: BaseAudioContext, values: Values) {
    this.context = context;
    this.#values = values;
  }

  fixed<T extends number | string | boolean>(read: (values: Values) => T): T {
    const answer = read(this.#values);
    this.#conditions.push((values) => read(values) === answer);
    return answer;
  }

  fits(values: Values): boolean {
    return this.#conditions.every((holds) => holds(values));
  }

  /** Only what has changed is sent to the audio thread. */
  glideTo(values: Values): void {
    this.#values = values;
    for (const follower of this.#followers) {
      const aim = follower.read(values);
      if (aim !== follower.aim) follower.parameter.setTargetAtTime(aim, this.context.currentTime, follower.glide);
      follower.aim = aim;
    }
  }

  close(): void {
    for (const source of this.#sources) source.stop();
    for (const node of this.#nodes) node.disconnect();
  }

  /** It ends with the patch. */
  own<Node extends AudioNode>(node: Node): Node {
    this.#nodes.push(node);
    return node;
  }

  set(parameter: AudioParam, amount: Amount<Values>, glide = GLIDE_SECONDS): void {
    const aim = this.#now(amount, this.#values);
    parameter.value = aim;
    if (typeof amount === 'function') this.#followers.push({ parameter, read: amount, glide, aim });
  }

  gain(amount: Amount<Values> = 1): GainNode {
    const node = this.own(new GainNode(this.context));
    this.set(node.gain, amount);
    return node;
  }

  filter(type: BiquadFilterType, hertz: Amount<Values>, q: Amount<Values> = 0.7, gain: Amount<Values> = 0) {
    const node = this.own(new BiquadFilterNode(this.context, { type }));
    this.set(node.frequency, (values) => this.belowTop(this.#now(hertz, values)));
    this.set(node.Q, typeof q === 'function' ? (values) => filterQ(type, q(values)) : filterQ(type, q));
    this.set(node.gain, gain);
    return node;
  }

  /** A filter that comes too near to half the sample rate rings. */
  belowTop(hertz: number): number {
    return Math.min(hertz, 0.45 * this.context.sampleRate);
  }

  /** `longest`: of a time that moves. */
  delay(seconds: Amount<Values>, longest = this.#now(seconds, this.#values)): DelayNode {
    const node = this.own(new DelayNode(this.context, { maxDelayTime: longest + 0.01 }));
    if (typeof seconds === 'number') this.set(node.delayTime, seconds);
    else {
      // A time that glides by itself jumps with every block of samples: a signal moves it smoothly.
      const time = this.own(new ConstantSourceNode(this.context));
      this.set(time.offset, seconds, DELAY_GLIDE_SECONDS);
      time.connect(node.delayTime);
      time.start();
      this.#sources.push(time);
    }
    return node;
  }

  panner(pan: Amount<Values>): StereoPannerNode {
    const node = this.own(new StereoPannerNode(this.context));
    this.set(node.pan, pan);
    return node;
  }

  oscillator(hertz: Amount<Values>, shape = 0): OscillatorNode {
    const node = this.own(new OscillatorNode(this.context, { type: waveShapes[shape] }));
    this.set(node.frequency, hertz);
    this.#sources.push(node);
    node.start();
    return node;
  }

  /** Swings the parameter by so much around its own value. */
  swing(oscillator: OscillatorNode, amount: Amount<Values>, parameter: AudioParam): void {
    oscillator.connect(this.gain(amount)).connect(parameter);
  }

  split(stereo: AudioNode): [left: AudioNode, right: AudioNode] {
    const splitter = stereo.connect(this.own(new ChannelSplitterNode(this.context, { numberOfOutputs: 2 })));
    return [splitter.connect(this.gain(), 0), splitter.connect(this.gain(), 1)];
  }

  merge(left: AudioNode, right: AudioNode): AudioNode {
    const merger = this.own(new ChannelMergerNode(this.context, { numberOfInputs: 2 }));
    left.connect(merger, 0, 0);
    return right.connect(merger, 0, 1);
  }

  /** Left and right become their mean and half their difference, pass the two ways given, and are put together again. */
  midSide(stereo: AudioNode, ways: { readonly mid?: Way; readonly side?: Way }): AudioNode {
    const sumAndDifference = (one: AudioNode, other: AudioNode, scale: number): [AudioNode, AudioNode] => {
      const [sum, difference] = [one.connect(this.gain(scale)), one.connect(this.gain(scale))];
      other.connect(sum);
      other.connect(this.gain(-1)).connect(difference);
      return [sum, difference];
    };
    const [mid, side] = sumAndDifference(...this.split(stereo), 0.5);
    return this.merge(...sumAndDifference(ways.mid?.(mid) ?? mid, ways.side?.(side) ?? side, 1));
  }

  #now(amount: Amount<Values>, values: Values): number {
    return typeof amount === 'function' ? amount(values) : amount;
  }
}

/** Leads on from a node, and answers with its own last one. */
export type Way = (from: AudioNode) => AudioNode;
