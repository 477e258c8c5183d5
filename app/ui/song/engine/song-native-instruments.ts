import type { DesktopBridge } from '../../../shared/bridge.ts';
import { sameContent } from '../../../shared/keep.ts';
import { LateCount } from '../../audio/plugins/late-count.ts';
import type { SongMixer } from '../../mixer/engine/song-mixer.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import { isPlayedLive, type SongArrangement } from '../model/arrangement.ts';
import { patchSongTrack, type SongEdit } from '../model/song-edits.ts';
import { Vst3InstrumentNode } from './vst3-instrument-node.ts';

const LATE = 'came too late and left a gap: this computer is busy';

type Tracks = SongArrangement['tracks'];

/** The plug-ins that play the song's tracks, one a track. */
export class NativeInstruments {
  readonly late = new LateCount();
  readonly #host: DesktopBridge | undefined;
  readonly #report: (message: string) => void;
  readonly #byTrack = new Map<string, Vst3InstrumentNode>();
  /** A plug-in takes seconds to load, and every key that is pressed meanwhile asks for it. */
  #following: Promise<unknown> = Promise.resolve();
  /** The tracks that were last found without a mixer channel. */
  #stranded = '';

  constructor(host: DesktopBridge | undefined, report: (message: string) => void) {
    this.#host = host;
    this.#report = report;
  }

  /** Nothing once it has failed: the next `follow` starts it anew. */
  get(trackId: string): Vst3InstrumentNode | undefined {
    const instrument = this.#byTrack.get(trackId);
    return instrument?.closed ? undefined : instrument;
  }

  /** Since the song or its instrument was replaced, nobody has asked for it. */
  isWanting(trackId: string): boolean {
    return !this.#byTrack.has(trackId);
  }

  follow(tracks: () => Tracks, mixer: SongMixer): Promise<void> {
    const followed = this.#following.then(() => this.#follow(tracks(), mixer));
    this.#following = followed.catch(() => {});
    return followed;
  }

  /** Ends those that their tracks no longer ask for. */
  prune(tracks: Tracks): void {
    for (const [id, instrument] of this.#byTrack) {
      const track = tracks[id];
      if (!instrument.closed && track?.kind !== 'audio' && sameContent(track?.plugin, instrument.plugin)) continue;
      instrument.close();
      this.#byTrack.delete(id);
    }
  }

  /** Hands over the edits that write each plug-in's present state into its track. It plays on as it is. */
  async capture(write: (change: SongEdit) => void): Promise<void> {
    for (const [id, instrument] of this.#byTrack) {
      const [before, plugin] = [instrument.plugin, await instrument.state()];
      if (sameContent(before, plugin)) continue;
      write((song, newId) =>
        sameContent(song.tracks[id]?.plugin, before) ? patchSongTrack(id, { plugin })(song, newId) : song,
      );
      instrument.plugin = plugin;
    }
  }

  transport(tempo: number, beat: number, playing: boolean): void {
    for (const instrument of this.#byTrack.values()) instrument.transport(tempo, beat, playing);
  }

  /** Those that nothing but the song's clips plays can be so many seconds ahead. */
  playAhead(seconds: number, tracks: Tracks, recording: boolean): void {
    for (const [id, instrument] of this.#byTrack) {
      const track = tracks[id];
      instrument.playAhead(track && !isPlayedLive(track, recording) ? seconds : 0);
    }
  }

  panic(): void {
    for (const instrument of this.#byTrack.values()) instrument.panic();
  }

  close(): void {
    this.prune({});
  }

  async #follow(tracks: Tracks, mixer: SongMixer): Promise<void> {
    this.prune(tracks);
    this.#tellOfStranded(tracks, mixer);
    for (const [id, { kind, plugin }] of Object.entries(tracks)) {
      const target = mixer.target(id);
      if (kind === 'audio' || !plugin || !target || this.#byTrack.has(id)) continue;
      const name = mixer.nameOf(id);
      if (!this.#host) {
        this.#report(`${name} is silent: VST3 instruments require Corvellan Desktop`);
        continue;
      }
      const instrument = new Vst3InstrumentNode(this.#host.vst3, id, plugin, {
        onFailure: (message) => {
          this.late.total += 1;
          this.#report(`${plugin.name}: ${message}`);
        },
        onLate: (name) => this.late.add(() => this.#report(`${name} ${LATE}`)),
      });
      this.#byTrack.set(id, instrument);
      // One that isn't installed here is no reason for all others to stay silent.
      await instrument.start(target).catch((problem: unknown) => {
        instrument.close();
        this.#report(`${name} is silent: ${plugin.name} / ${sentenceOf(problem, 'The instrument could not start')}`);
      });
    }
  }

  /** No row shows such a track, so nobody could remove it: it is silent, and the song plays on. */
  #tellOfStranded(tracks: Tracks, mixer: SongMixer): void {
    const stranded = Object.entries(tracks)
      .flatMap(([id, { kind, plugin }]) => (kind === 'audio' || !plugin || mixer.target(id) ? [] : id))
      .join();
    if (stranded && stranded !== this.#stranded) this.#report('Mixer track missing for instrument');
    this.#stranded = stranded;
  }
}
