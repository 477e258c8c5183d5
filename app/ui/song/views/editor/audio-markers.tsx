/*
 * Draws how quantizing would shift the attacks found in an audio clip, and lists those attacks as
 * tick boxes. Both components take the same Findings, which the quantize panel holds in its state;
 * nothing is stored here. A tick goes out through onChosen, the owner puts the new choice into the
 * findings, and the preview then redraws its lines from it.
 */
import { CheckBox } from '../../../kit/index.ts';
import type { SongClip } from '../../model/arrangement.ts';
import { type QuantizeSettings, quantizeBeat } from '../../model/quantize.ts';
import { outlinePath } from '../arrangement/clip-box.tsx';
import bars from '../song-studio.module.css';
import css from './audio-markers.module.css';

/** What is known of a clip's audio. Markers are seconds from its start. */
export type Findings = {
  readonly outline: readonly number[];
  readonly markers: readonly number[];
  /**
   * A subset of the markers. Only chosen ones are drawn in the preview and used as cuts when the
   * clip is sliced.
   */
  readonly chosen: readonly number[];
  readonly busy: boolean;
  readonly message: string;
};

/**
 * Units of the viewBox, not pixels: with preserveAspectRatio off, the drawing stretches to
 * whatever size the element has.
 */
const WIDTH = 1000;

type TimingPreviewProps = {
  readonly clip: SongClip;
  readonly tempo: number;
  readonly settings: QuantizeSettings;
  readonly findings: Findings;
};

export function TimingPreview({ clip, tempo, settings, findings: { outline, chosen } }: TimingPreviewProps) {
  const { grid } = settings;
  // Maps a song beat to the drawing. With a clip from beat 4 that is 8 long, beat 6 gives (6 - 4)
  // / 8 * 1000 = 250.
  const xOf = (beat: number) => ((beat - clip.start) / clip.length) * WIDTH;
  // Grid lines stand on multiples of the grid in the song, not in the clip. A clip from 4.5 on a
  // grid of 1 gets its first line at beat 5.
  const firstLine = Math.ceil(clip.start / grid);
  // At most 1000 lines, so a long clip on a fine grid can't flood the path.
  const lines = Array.from({ length: Math.min(1000, Math.ceil(clip.length / grid)) }, (_, step) =>
    xOf((firstLine + step) * grid),
  );
  // Seconds from the clip's start become song beats before quantizing: 0.5 s at tempo 120 is 1
  // beat after clip.start.
  const moves = chosen
    .map((seconds) => clip.start + (seconds * tempo) / 60)
    .map((beat) => ({ from: xOf(beat), to: xOf(quantizeBeat(beat, settings)) }));
  return (
    <>
      <svg
        role="img"
        aria-label="Audio timing preview"
        className={css.preview}
        viewBox={`0 0 ${WIDTH} 100`}
        preserveAspectRatio="none"
      >
        <path className={css.grid} d={lines.map((x) => `M${x} 0V100`).join('')} />
        <path
          className={css.sound}
          d={outlinePath(outline)}
          transform={`translate(0 42) scale(${WIDTH / (outline.length || 1)} 38)`}
        />
        <path className={css.source} d={moves.map(({ from }) => `M${from} 0V80`).join('')} />
        <path className={css.target} d={moves.map(({ from, to }) => `M${from} 80L${to} 93`).join('')} />
        <path className={css.dot} d={moves.map(({ to }) => `M${to} 93h0`).join('')} />
      </svg>
      <p className={bars.hint}>Gold: detected source attacks. Purple: target timing after strength/swing.</p>
    </>
  );
}

type MarkerListProps = {
  readonly findings: Findings;
  readonly locked: boolean;
  readonly onChosen: (chosen: readonly number[]) => void;
};

export function MarkerList({ findings: { markers, chosen }, locked, onChosen }: MarkerListProps) {
  // Filtering the markers by this set, and not editing the chosen list, keeps the choice in marker
  // order and drops a value that is no longer a marker.
  const ticked = new Set(chosen);
  return (
    <fieldset className={css.markers} aria-label="Audio transient markers">
      {markers.map((seconds) => (
        <CheckBox
          key={seconds}
          label={`${seconds.toFixed(3)}s`}
          checked={ticked.has(seconds)}
          disabled={locked}
          onChange={({ target }) =>
            onChosen(markers.filter((one) => (one === seconds ? target.checked : ticked.has(one))))
          }
        />
      ))}
      {markers.length === 0 && <p className={bars.hint}>No markers yet. Detect attacks or add them manually.</p>}
    </fieldset>
  );
}
