import { randomUuid } from '../../shell/engine/moment.ts';
import { defaultSongArrangement, type SongArrangement } from '../model/arrangement.ts';
import type { SongEdit } from '../model/song-edits.ts';
import { validateSongArrangement } from '../model/validate-song.ts';

const MOST_STEPS = 40;

/** The song, with those before and after it. An edit that breaks a rule fails with its sentence and changes nothing. */
export class SongHistory {
  #song = defaultSongArrangement();
  #past: SongArrangement[] = [];
  #future: SongArrangement[] = [];
  #gesture: { hasStep: boolean } | undefined;

  get song(): SongArrangement {
    return this.#song;
  }

  get canUndo(): boolean {
    return this.#past.length > 0;
  }

  get canRedo(): boolean {
    return this.#future.length > 0;
  }

  edit(change: SongEdit): void {
    const before = this.#song;
    this.amend(change);
    if (this.#song === before) return;
    if (!this.#gesture?.hasStep) this.#past = [...this.#past, before].slice(-MOST_STEPS);
    if (this.#gesture) this.#gesture.hasStep = true;
    this.#future = [];
  }

  /** What the operator didn't ask for is no step. */
  amend(change: SongEdit): void {
    const song = change(this.#song, randomUuid);
    validateSongArrangement(song, this.#song);
    this.#song = song;
  }

  /** For what Undo must not take back either, such as the knobs of a plug-in. */
  amendAll(change: SongEdit): void {
    this.amend(change);
    this.#past = this.#past.map((song) => change(song, randomUuid));
    this.#future = this.#future.map((song) => change(song, randomUuid));
  }

  /** All edits until the returned function is called are one step: a pull of a slider, a typed name. */
  beginGesture(): () => void {
    const gesture = { hasStep: false };
    this.#gesture = gesture;
    return () => {
      if (this.#gesture === gesture) this.#gesture = undefined;
    };
  }

  step(way: 'undo' | 'redo'): void {
    const [from, to] = way === 'undo' ? [this.#past, this.#future] : [this.#future, this.#past];
    const song = from.pop();
    if (!song) return;
    to.push(this.#song);
    this.#song = song;
    this.#gesture = undefined;
  }

  begin(song: SongArrangement): void {
    this.#song = song;
    this.#past = [];
    this.#future = [];
  }
}
