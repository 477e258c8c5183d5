import { clamp } from '../../../shared/clamp.ts';
import { inTurn } from '../../../shared/in-turn.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import { Turns } from '../../shell/engine/turns.ts';
import { isUsualOutput } from '../model/devices.ts';
import type { MonitorSource } from '../model/monitor-sources.ts';
import { asRefusal } from './audio-devices.ts';
import { glide } from './glide.ts';

const GLIDE = 0.01;

export type MonitorFeed = { readonly context: AudioContext; readonly sources: readonly MonitorSource<AudioNode>[] };

/** Not every browser has it, and the compiler's library knows it only of audio elements. */
type Sink = { setSinkId?(id: string): Promise<void> };
const sinkOf = (player: object): Sink => player;

const audible = (level: number): number => (Number.isFinite(level) ? clamp(level, 0, 1) : 0);

async function chooseOutput(player: object, outputId: string, without: string): Promise<void> {
  const sink = sinkOf(player);
  refuseUnless(sink.setSinkId !== undefined || isUsualOutput(outputId), without);
  await sink.setSinkId?.(isUsualOutput(outputId) ? '' : outputId);
}

/** An output is chosen by one request at a time, and only the newest one counts. */
class OutputRequests {
  readonly #turns = new Turns();
  readonly after = inTurn();

  /** `false` when a newer request has overtaken it. */
  take(work: (isNewest: () => boolean) => Promise<void>): Promise<boolean> {
    const isNewest = this.#turns.take();
    return this.after(async () => {
      try {
        if (isNewest()) await work(isNewest);
      } catch (problem) {
        if (isNewest()) throw asRefusal(problem, 'Output unavailable');
      }
      return isNewest();
    });
  }

  overtake(): void {
    this.#turns.take();
  }
}

/** Plays a stream on a chosen output, through an audio element. */
export class SinkRouter {
  readonly #requests = new OutputRequests();
  #element: HTMLAudioElement | undefined;

  /** Whether it plays afterwards: not when a newer request came. */
  route(stream: MediaStream, outputId: string, level: number): Promise<boolean> {
    this.stop();
    return this.#requests.take(async (isNewest) => {
      const sounds = stream.getAudioTracks().some(({ readyState, enabled }) => readyState === 'live' && enabled);
      refuseUnless(sounds, 'No live audio is available to monitor.');
      // A new one each time: an element whose output was pulled doesn't open it again under the same id.
      const element = new Audio();
      await chooseOutput(
        element,
        outputId,
        'This browser only supports the system default audio output. Choose System default or use a supported desktop browser.',
      );
      if (!isNewest()) return;
      this.#element = element;
      element.srcObject = stream;
      this.level(level);
      await element.play();
    });
  }

  level(level: number): void {
    if (this.#element) this.#element.volume = audible(level);
  }

  stop(): void {
    this.#requests.overtake();
    this.#element?.pause();
    if (this.#element) this.#element.srcObject = null;
    this.#element = undefined;
  }
}

type Connection = { readonly node: AudioNode; readonly gain: GainNode; readonly panner?: StereoPannerNode };
type Route = { readonly outputId: string; readonly output: GainNode; readonly connections: readonly Connection[] };

/** Plays nodes through their own context's output: sooner than an element, but that context then hangs on the device. */
export class DirectMonitorRouter {
  readonly #requests = new OutputRequests();
  readonly #lost: () => void;
  #route: Route | undefined;
  /** The context that was moved to a chosen output. */
  #borrowed: AudioContext | undefined;

  /** `onLost` hears when the output has gone from under a route. */
  constructor(onLost: () => void) {
    this.#lost = () => {
      this.stop();
      onLost();
    };
  }

  async route(feed: MonitorFeed, outputId: string, level: number): Promise<boolean> {
    const { context, sources } = feed;
    this.#tearDown();
    if (this.#borrowed !== context) this.#giveBack();
    return this.#requests.take(async (isNewest) => {
      refuseUnless(context.state !== 'closed', 'The mixer is closed. Start an audio input again.');
      refuseUnless(sources.length > 0, 'Enable MON on an armed source channel first.');
      refuseUnless(
        sources.every(({ node }) => node.context === context),
        'Monitor sources must use the same mixer clock.',
      );
      this.#borrowed = context;
      context.addEventListener('error', this.#lost);
      await chooseOutput(
        context,
        outputId,
        'Direct monitoring cannot select this output in this browser. Choose System default or Compatibility.',
      );
      await context.resume();
      if (!isNewest()) return;
      const output = new GainNode(context);
      glide(context, output.gain, 0, GLIDE);
      output.connect(context.destination);
      const connections = sources.map(({ node, pan }) => {
        const [gain, panner] = [new GainNode(context), pan === undefined ? undefined : new StereoPannerNode(context)];
        node.connect(gain);
        (panner ? gain.connect(panner) : gain).connect(output);
        return { node, gain, panner };
      });
      this.#route = { outputId, output, connections };
      this.update(feed, outputId, level);
    });
  }

  /** Moves levels and pans, if the route plays these very sources there. */
  update({ context, sources }: MonitorFeed, outputId: string, level: number): boolean {
    const route = this.#route;
    if (route?.outputId !== outputId || route.connections.length !== sources.length) return false;
    if (route.connections.some(({ node }, place) => node !== sources[place]?.node)) return false;
    for (const [place, { gain, panner }] of route.connections.entries()) {
      glide(context, gain.gain, sources[place]?.level ?? 1, GLIDE);
      if (panner) glide(context, panner.pan, sources[place]?.pan ?? 0, GLIDE);
    }
    this.level(level);
    return true;
  }

  level(level: number): void {
    const output = this.#route?.output;
    if (output) glide(output.context, output.gain, audible(level), GLIDE);
  }

  stop(): void {
    this.#requests.overtake();
    this.#tearDown();
    this.#giveBack();
  }

  #tearDown(): void {
    this.#route?.output.disconnect();
    for (const { node, gain } of this.#route?.connections ?? []) {
      try {
        node.disconnect(gain);
      } catch {
        // Its strip has gone already.
      }
    }
    this.#route = undefined;
  }

  /** Left on headphones that are pulled, the context would stand still, and the stream with it. It takes both steps. */
  #giveBack(): void {
    const context = this.#borrowed;
    if (!context) return;
    this.#borrowed = undefined;
    context.removeEventListener('error', this.#lost);
    this.#requests
      .after(async () => {
        await sinkOf(context).setSinkId?.('');
        await context.resume();
      })
      .catch(() => {}); // It was closed meanwhile.
  }
}
