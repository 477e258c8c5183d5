import type { DesktopBridge } from '../../../shared/bridge.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { Vst3Insert } from '../../../shared/vst3-chains.ts';
import type { Engine, EngineMaker } from '../../shell/engines.ts';
import type { Services } from '../../shell/services.ts';
import type { SongArrangement } from '../../song/model/arrangement.ts';

/** A built-in preset by its id, or a plug-in. */
export type InstrumentChoice = { readonly name: string; readonly instrument?: string; readonly plugin?: Vst3Insert };

/** The song, as far as the mixer needs it. */
export interface SongStudio extends Engine {
  readonly tracks: SongArrangement['tracks'];
  readonly playsOrRecords: boolean;
  findInstrument(id: string): { readonly name: string } | undefined;
  /** With a mixer channel of its own (`addInstrumentTrack`). */
  addTrack(kind: 'instrument' | 'sequencer', name: string): Promise<void>;
  /** Answers with the track that holds the instrument: a new one, where the given one can't. */
  changeTrackInstrument(trackId: string, choice: InstrumentChoice): Promise<string>;
}

const refuse = () => Promise.reject(new Refusal('This version has no song studio'));

/** No song engine is installed: there is no song, and no instrument to give it. */
export const songStudio: EngineMaker<SongStudio> = () => ({
  tracks: {},
  playsOrRecords: false,
  findInstrument: () => undefined,
  addTrack: refuse,
  changeTrackInstrument: refuse,
  close: () => {},
});

/** The loading of the instrument processor into each audio graph, which takes it only once. */
export const instrumentWorkletModules = new WeakMap<BaseAudioContext, Promise<void>>();

/** Writes and reads takes. Absent in a plain browser. */
export const multitrackBridge = ({ bridge }: Services): DesktopBridge['multitrack'] | undefined => bridge?.multitrack;
