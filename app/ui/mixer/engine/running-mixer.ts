import { meterAnalyser } from '../../audio/analyser-level.ts';
import { stopTracks } from '../../shell/engine/live-track.ts';
import type { ConnectedGuest } from '../../streaming/model/guests.ts';
import { QUIETEST_DB } from '../model/master.ts';
import { Desk, type DeskSetup } from './desk.ts';
import type { MixerInputRouter } from './input-router.ts';
import type { InsertRack } from './insert-rack.ts';
import { METER_MS, peakDbOf } from './levels.ts';
import type { MixerInput } from './mixer-input.ts';

/** Peaks in dBFS: of the main input's channels, of the strips by channel id, and of the master. */
export type MixerMeters = {
  readonly inputs: readonly number[];
  readonly channels: ReadonlyMap<string, number>;
  readonly master: number;
};

export const restingMeters: MixerMeters = { inputs: [], channels: new Map(), master: QUIETEST_DB };

/** What exists from a start to the next stop. Inputs come and go; its strips and streams stay. */
export class RunningMixer {
  readonly context: AudioContext;
  readonly desk: Desk;
  readonly router: MixerInputRouter;
  readonly masterStream: MediaStream;
  /** The channels that are on MON. */
  readonly monitorStream: MediaStream;
  /** Where the metronome plays into: the players hear it, the stream doesn't. */
  readonly click: AudioNode;
  readonly #ticking: ReturnType<typeof setInterval>;
  #inputMeters: { readonly input: MixerInput; readonly analysers: readonly AnalyserNode[] } | undefined;

  constructor(context: AudioContext, rack: InsertRack, router: MixerInputRouter, show: (meters: MixerMeters) => void) {
    this.context = context;
    this.router = router;
    this.desk = new Desk(context, rack);
    this.masterStream = this.#streamOf(this.desk.master.output);
    this.monitorStream = this.#streamOf(this.desk.monitorSum);
    this.click = new GainNode(context);
    this.click.connect(this.desk.monitorSum);
    this.#ticking = setInterval(() => show(this.#readMeters()), METER_MS);
  }

  get strips(): Desk['strips'] {
    return this.desk.strips;
  }

  /** dB: the most that the strip's own processors turn down. */
  reductionOf(stripId: string): number {
    return (stripId === 'master' ? this.desk.master : this.strips.get(stripId))?.reduction ?? 0;
  }

  apply(setup: DeskSetup, guests: readonly ConnectedGuest[]): void {
    this.desk.applyChannelParams(setup, guests);
    this.router.updateReturns(setup.channels, this.strips, setup.master, setup.routing);
  }

  setMainInput(input: MixerInput): void {
    const before = this.#inputMeters;
    if (before?.input === input) return;
    // A native input stays open for the channels that name it.
    if (before?.input.alive) for (const analyser of before.analysers) before.input.disconnect(analyser);
    this.router.install('primary', input);
    const analysers = Array.from({ length: input.count }, (_, channel) => {
      const analyser = meterAnalyser(this.context, METER_MS);
      input.connect(analyser, channel);
      return analyser;
    });
    this.#inputMeters = { input, analysers };
  }

  async close(): Promise<void> {
    clearInterval(this.#ticking);
    this.router.close();
    this.desk.close();
    stopTracks(this.masterStream);
    stopTracks(this.monitorStream);
    await this.context.close().catch(() => {});
  }

  #streamOf(node: AudioNode): MediaStream {
    const destination = this.context.createMediaStreamDestination();
    node.connect(destination);
    return destination.stream;
  }

  #readMeters(): MixerMeters {
    return {
      inputs: this.#inputMeters?.analysers.map(peakDbOf) ?? [],
      channels: new Map([...this.strips].map(([id, { peak }]) => [id, peak])),
      master: this.desk.master.peak,
    };
  }
}
