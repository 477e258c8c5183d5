import { Refusal, refuseUnless } from '../../../shared/refusal.ts';
import type { Shell } from '../../shell/shell.ts';
import type { MonitorFeedName } from '../model/audio-output.ts';
import { monitorSources } from '../model/monitor-sources.ts';
import type { MixerEngine } from './mixer-engine.ts';
import type { MonitorFeed } from './monitor-routers.ts';

/** The stream's sound, which is made above the mixer. */
export type ProgramFeed = {
  /** Once somebody has needed it. `level` is its last stage before the delay. */
  current(): { readonly stream: MediaStream; readonly context: AudioContext; readonly level: AudioNode } | undefined;
  /** Starts it, with its source. */
  ensure(): Promise<unknown>;
};

/** What there is to listen to. */
export class MonitorFeeds {
  #program: ProgramFeed | undefined;
  readonly #shell: Shell;
  readonly #mixer: MixerEngine;

  constructor(shell: Shell, mixer: MixerEngine) {
    this.#shell = shell;
    this.#mixer = mixer;
  }

  /** Ends with the returned function. */
  offerProgram(program: ProgramFeed): () => void {
    this.#program = program;
    return () => {
      this.#program = undefined;
    };
  }

  /** Nothing while it doesn't run. */
  streamOf(feed: MonitorFeedName): MediaStream | undefined {
    if (feed === 'program') return this.#program?.current()?.stream;
    return feed === 'master' ? this.#mixer.graph?.masterStream : this.#mixer.graph?.monitorStream;
  }

  /** Starts what it must. */
  async prepare(feed: MonitorFeedName): Promise<MediaStream> {
    if (feed === 'program') await this.#program?.ensure();
    else if (!this.#mixer.graph) await this.#mixer.ensureMixer();
    return this.running(feed);
  }

  running(feed: MonitorFeedName): MediaStream {
    const stream = this.streamOf(feed);
    if (stream) return stream;
    throw new Refusal(
      feed === 'program' ? 'Program feed unavailable' : 'Start an audio input before monitoring MON channels.',
    );
  }

  prepareDirectMonitorFeeds(feed: MonitorFeedName): MonitorFeed {
    if (feed === 'program') {
      const program = this.#program?.current();
      refuseUnless(program !== undefined, 'Program feed unavailable');
      return { context: program.context, sources: [{ node: program.level }] };
    }
    const { graph } = this.#mixer;
    refuseUnless(graph !== undefined, 'Start the audio mixer first');
    const { channels, routing } = this.#shell.state.mixer;
    if (feed === 'master') return { context: graph.context, sources: [{ node: graph.desk.master.output }] };
    const players = monitorSources<AudioNode>(channels, graph.strips, routing, feed === 'dry');
    // The metronome alone is no feed: whoever has forgotten MON would hear silence, and not be told why.
    return { context: graph.context, sources: players.length > 0 ? [...players, { node: graph.click }] : [] };
  }
}
