import { unplug } from '../../audio/seamless-delay.ts';
import { atSoundTime, fade, LEAD_SECONDS } from '../../audio/sound-time.ts';
import type { BuiltinInsert } from '../model/builtin-insert.ts';
import { effectCatalog } from '../model/effect-catalog.ts';
import { chainLatency } from '../model/latency.ts';
import { InsertStage, type StageListener } from './insert-stage.ts';

/** A room that is entered anew is empty at first. It gets this long to fill, before the old one goes. */
const ROOM_SECONDS = 0.3;

/** A room holds the page while it is made: one whose knob is being turned is made when the hand rests. */
const REST_SECONDS = 0.2;

/** What lies before, between and behind the stages. Its gain is what fades. */
type Link = { readonly from: AudioNode; readonly gain: GainNode };

/**
 * One strip's chain at work. An edit that the stages can follow glides. Any other replaces only the run of stages
 * that it concerns: the new run is built beside the old, fed until its delay has filled, and then faded in.
 */
export class InsertGraph {
  readonly input: AudioNode;
  readonly output: GainNode;
  readonly #listener: StageListener;
  readonly #width: 'explicit' | 'max';
  #stages: readonly InsertStage[] = [];
  /** One more than the stages. */
  #links: readonly Link[];
  #wanted: readonly BuiltinInsert[] = [];
  /** While a swap goes on: lets its old run go. Edits wait for that, and only the latest is built. */
  #endSwap: (() => void) | undefined;
  #restsAt = 0;
  /** While a new room waits for the hand to rest. */
  #endRest: (() => void) | undefined;

  /**
   * It carries two channels whatever comes in: a splitter would put a mono voice hard left. With `max` a mono voice stays
   * one, for effects that split nothing.
   */
  constructor(
    input: AudioNode,
    chain: readonly BuiltinInsert[],
    listener: StageListener,
    width: 'explicit' | 'max' = 'explicit',
  ) {
    this.input = input;
    this.output = new GainNode(input.context);
    this.#listener = listener;
    this.#width = width;
    this.#links = [link(input, this.output, width)];
    this.update(chain, true);
  }

  /** dB: the most that any of its processors turns down. */
  reduction(): number {
    return Math.max(0, ...this.#stages.map((stage) => stage.reduction));
  }

  stageOf(insertId: string): InsertStage | undefined {
    return this.#stages.find((stage) => stage.insert.id === insertId);
  }

  /** `isUnheard`: nobody has listened yet, so nothing needs to fade. */
  update(chain: readonly BuiltinInsert[], isUnheard = this.output.context.currentTime === 0): void {
    this.#wanted = chain.filter(({ bypass }) => !bypass);
    this.#restsAt = isUnheard ? 0 : this.output.context.currentTime + REST_SECONDS;
    this.#follow(isUnheard);
  }

  dispose(): void {
    this.#endSwap?.();
    this.#endRest?.();
    release(this.#stages, this.#links);
    this.output.disconnect();
  }

  #follow(isUnheard = false): void {
    const wanted = this.#wanted;
    const fitting = wanted.map((insert) => this.#stages.find((stage) => stage.become(insert)));
    if (this.#endSwap || this.#endRest) return;
    const turnsRoom = wanted.some(
      ({ id, kind }, at) =>
        effectCatalog[kind].isRoom && !fitting[at] && this.#stages.some(({ insert }) => insert.id === id),
    );
    if (turnsRoom && this.output.context.currentTime < this.#restsAt) {
      this.#endRest = this.#afterSilence(this.#restsAt, () => {
        this.#endRest = undefined;
      });
      return;
    }

    const stages = this.#stages;
    const shorter = Math.min(stages.length, wanted.length);
    let [before, behind] = [0, 0];
    while (before < shorter && fitting[before] === stages[before]) before += 1;
    while (before + behind < shorter && fitting.at(-1 - behind) === stages.at(-1 - behind)) behind += 1;
    if (before === stages.length && before === wanted.length) return;
    this.#swap(before, stages.length - behind, wanted.slice(before, wanted.length - behind), isUnheard);
  }

  #swap(start: number, end: number, inserts: readonly BuiltinInsert[], isUnheard: boolean): void {
    const { context } = this.output;
    const [oldStages, oldLinks] = [this.#stages.slice(start, end), this.#links.slice(start, end + 1)];
    const from = this.#stages[start - 1]?.output ?? this.input;
    const to = this.#stages[end]?.input ?? this.output;
    const stages = inserts.map((insert) => new InsertStage(context, insert, this.#listener));
    const isEdge = (index: number) => index === 0 || index === stages.length;
    const links = [...stages.map(({ input }) => input), to].map((next, index) =>
      link(stages[index - 1]?.output ?? from, next, this.#width, !isUnheard && isEdge(index) ? 0 : 1),
    );
    this.#stages = this.#stages.toSpliced(start, oldStages.length, ...stages);
    this.#links = this.#links.toSpliced(start, oldLinks.length, ...links);
    if (isUnheard) {
      release(oldStages, oldLinks);
      return;
    }

    // The way in fades too: a sudden beginning would come back as a click in every echo.
    let time = context.currentTime + LEAD_SECONDS;
    if (stages.length > 0) time = fade(links[0]?.gain, 0, 1, time) + chainLatency(inserts, context.sampleRate);
    if (hasRoom(stages) && hasRoom(oldStages)) time += ROOM_SECONDS;
    fade(links.at(-1)?.gain, 0, 1, time);
    this.#endSwap = this.#afterSilence(
      fade(oldLinks.at(-1)?.gain, 1, 0, time),
      () => {
        this.#endSwap = undefined;
        release(oldStages, oldLinks);
      },
      to,
    );
  }

  /** Then, or when the returned function is called, the work is done. At its own time the chain is looked at again. */
  #afterSilence(time: number, work: () => void, into: AudioNode = this.output): () => void {
    const callOff = atSoundTime(into, time, () => {
      work();
      this.#follow();
    });
    return () => {
      callOff();
      work();
    };
  }
}

const hasRoom = (stages: readonly InsertStage[]): boolean =>
  stages.some(({ insert }) => effectCatalog[insert.kind].isRoom);

function link(from: AudioNode, to: AudioNode, channelCountMode: ChannelCountMode, level = 1): Link {
  const gain = new GainNode(from.context, { gain: level, channelCount: 2, channelCountMode });
  from.connect(gain).connect(to);
  return { from, gain };
}

function release(stages: readonly InsertStage[], links: readonly Link[]): void {
  for (const { from, gain } of links) {
    gain.disconnect();
    unplug(from, gain);
  }
  for (const stage of stages) stage.close();
}
