import type { Vst3Insert } from '../../../shared/vst3-chains.ts';
import type { Engine, EngineMaker } from '../../shell/engines.ts';
import type { SongArrangement } from '../../song/model/arrangement.ts';
import type { AudioChannel } from '../model/channel.ts';

/** A built-in preset by its id, or a plug-in. */
export type InstrumentChoice = { readonly name: string; readonly instrument?: string; readonly plugin?: Vst3Insert };

/** The song, as far as the mixer needs it. */
export interface SongStudio {
  readonly tracks: SongArrangement['tracks'];
  readonly playsOrRecords: boolean;
  /** Hears of every change of the song. Ends with the returned function. */
  subscribe(listener: () => void): () => void;
  /** With a mixer channel of its own (`addInstrumentTrack`). */
  addTrack(kind: 'instrument' | 'sequencer', name: string): Promise<void>;
  /** Answers with the track that holds the instrument: a new one, where the given one can't. */
  changeTrackInstrument(trackId: string, choice: InstrumentChoice): Promise<string>;
  /** Channels were deleted or have come back since those: their tracks and clips go and come with them. */
  followChannels(before: readonly Pick<AudioChannel, 'id'>[]): void;
  /** Its mixer channel was duplicated. */
  duplicateTrack(sourceId: string, copyId: string): void;
}

/** The song stands above the mixer, and hands itself in here when its area starts. */
class SongStudioSeat implements SongStudio, Engine {
  #studio: SongStudio | undefined;

  seat(studio: SongStudio): void {
    this.#studio = studio;
  }

  get tracks(): SongStudio['tracks'] {
    return this.#studio?.tracks ?? NO_TRACKS;
  }

  get playsOrRecords(): boolean {
    return this.#studio?.playsOrRecords ?? false;
  }

  readonly subscribe = (listener: () => void): (() => void) => this.#studio?.subscribe(listener) ?? (() => {});

  async addTrack(kind: 'instrument' | 'sequencer', name: string): Promise<void> {
    await this.#seated().addTrack(kind, name);
  }

  async changeTrackInstrument(trackId: string, choice: InstrumentChoice): Promise<string> {
    return this.#seated().changeTrackInstrument(trackId, choice);
  }

  followChannels(before: readonly Pick<AudioChannel, 'id'>[]): void {
    this.#studio?.followChannels(before);
  }

  duplicateTrack(sourceId: string, copyId: string): void {
    this.#studio?.duplicateTrack(sourceId, copyId);
  }

  close(): void {
    this.#studio = undefined;
  }

  #seated(): SongStudio {
    if (!this.#studio) throw new Error('The song area has not started');
    return this.#studio;
  }
}

const NO_TRACKS = {};

export const songStudio: EngineMaker<SongStudioSeat> = () => new SongStudioSeat();
