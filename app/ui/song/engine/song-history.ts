import { sameContent } from '../../../shared/keep.ts';
import { randomUuid } from '../../shell/engine/moment.ts';
import { defaultSongArrangement, type SongArrangement } from '../model/arrangement.ts';
import type { SongEdit } from '../model/song-edits.ts';
import { validateSongArrangement } from '../model/validate-song.ts';

const MOST_STEPS = 40;
const MOST_SONGS = 40;

/** A click on a microphone's row makes a track: that alone is nothing to come back to. */
const hasWork = ({ clips }: SongArrangement): boolean => clips.length > 0;

/**
 * The song, with its steps before and after. An edit that breaks a rule fails with its sentence and changes nothing.
 * Beyond its steps stand the songs whose place was taken, by a recall or a file: no take is lost with them, however many
 * notes are recorded since.
 */
export class SongHistory {
  #song = defaultSongArrangement();
  #past: SongArrangement[] = [];
  #future: SongArrangement[] = [];
  #others: readonly SongArrangement[] = [];
  /** So many of the others Undo leads to, and Redo to the rest. */
  #earlier = 0;
  #left: SongArrangement | undefined;
  #gesture: { hasStep: boolean } | undefined;

  get song(): SongArrangement {
    return this.#song;
  }

  get canUndo(): boolean {
    return this.#past.length > 0 || this.#earlier > 0;
  }

  get canRedo(): boolean {
    return this.#future.length > 0 || this.#earlier < this.#others.length;
  }

  /** The songs whose place was taken, each as it was left. */
  get others(): readonly SongArrangement[] {
    return this.#others;
  }

  /** Nothing was done in it yet: it has just taken another's place. */
  get isNew(): boolean {
    return this.#past.length === 0 && this.#future.length === 0;
  }

  /** What Undo would bring now, where it is another song and no step of this one. */
  get songBefore(): SongArrangement | undefined {
    return this.#past.length === 0 ? this.#others[this.#earlier - 1] : undefined;
  }

  /** The song that Undo or Redo has left for this one. Nothing, where this one has come in another way. */
  get songLeft(): SongArrangement | undefined {
    return this.#left;
  }

  edit(change: SongEdit): void {
    const before = this.#song;
    this.amend(change);
    if (this.#song === before) return;
    if (!this.#gesture?.hasStep) this.#past = [...this.#past, before].slice(-MOST_STEPS);
    if (this.#gesture) this.#gesture.hasStep = true;
    this.#future = [];
    this.#earlier = this.#others.length;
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
    if (song) {
      to.push(this.#song);
      this.#song = song;
      this.#gesture = undefined;
    } else this.#stepToOther(way);
  }

  /** Another song takes its place. */
  replace(song: SongArrangement): void {
    const left = [...this.#others, this.#song].filter((one) => hasWork(one) && !sameContent(one, song));
    this.#others = left.slice(-MOST_SONGS);
    this.#earlier = this.#others.length;
    this.#begin(song);
  }

  #stepToOther(way: 'undo' | 'redo'): void {
    const place = way === 'undo' ? this.#earlier - 1 : this.#earlier;
    const other = this.#others[place];
    if (!other) return;
    // Its steps were only taken back to come past them.
    const left = this.#future[0] ?? this.#song;
    this.#others = this.#others.with(place, left);
    this.#earlier += way === 'undo' ? -1 : 1;
    this.#begin(other, left);
  }

  #begin(song: SongArrangement, left?: SongArrangement): void {
    this.#song = song;
    this.#left = left;
    this.#past = [];
    this.#future = [];
    this.#gesture = undefined;
  }
}
