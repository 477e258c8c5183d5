/*
 * Quantizes one clip: a MIDI clip has its notes moved, an audio clip is cut at chosen markers and
 * its slices are moved. The panel keeps the settings and the audio findings in its own state, and
 * the song changes only on Apply. For audio, AudioTiming first fills the findings by detection or
 * by hand, reporting each change through the note callback, and Apply then reads the chosen
 * markers from them. Messages from detection and from applying share one field, so the newer
 * replaces the older.
 */
import { useState } from 'react';
import { Button, CheckBox, Column, Disclosure, Notice, NumberField, Slider } from '../../../kit/index.ts';
import { sentenceOf } from '../../../shell/engine/sentence-of.ts';
import type { SongClip } from '../../model/arrangement.ts';
import { type QuantizeSettings, quantizeNotes } from '../../model/quantize.ts';
import { replaceClip } from '../../model/song-edits.ts';
import { sliceAudioClip } from '../../model/transients.ts';
import css from '../song-studio.module.css';
import { useLocked, useSong, useStudio, useView } from '../use-studio.ts';
import { type Findings, MarkerList, TimingPreview } from './audio-markers.tsx';

const percent = (share: number) => `${Math.round(share * 100)}%`;
const noFindings: Findings = { outline: [], markers: [], chosen: [], busy: false, message: '' };

export function QuantizePanel({ clip }: { readonly clip: SongClip }) {
  const { engine } = useStudio();
  const [locked, grid] = [useLocked(), useView('grid')];
  // Kept for this panel only. The grid isn't among them, as it comes from the view at each render
  // and so follows the arrangement at once.
  const [own, setOwn] = useState({ strength: 1, swing: 0, window: 1, ends: false });
  const settings: QuantizeSettings = { ...own, grid };
  const set = (fields: Partial<typeof own>) => setOwn({ ...own, ...fields });

  // What was found belongs to one stretch of audio: for another, a late answer is dropped.
  const stretch = `${clip.id} ${clip.asset} ${clip.offset} ${clip.length}`;
  const [findings, setFindings] = useState({ ...noFindings, stretch });
  // Setting state while rendering makes React start again with the new state before it renders the
  // children, so markers of another stretch are never shown. The condition is what keeps this from
  // looping.
  if (findings.stretch !== stretch) setFindings({ ...noFindings, stretch });
  // Each function keeps the stretch of the render that made it, so an answer that arrives after a
  // change compares its old stretch with the known one and leaves the state as it is. The updater
  // form matters too: it merges into the newest findings, not into those from when the detection
  // began.
  const note = (fields: Partial<Findings>) =>
    setFindings((known) => (known.stretch === stretch ? { ...known, ...fields } : known));

  const apply = () => {
    // The replacement is computed from the clip and the tempo that the song hands in at the time
    // of the edit, and not from the props of this render. Whether the clip has an asset decides
    // between slicing and moving notes.
    const change = replaceClip(clip.id, (one, { tempo }, newId) =>
      one.asset
        ? sliceAudioClip(one, findings.chosen, tempo, settings, newId)
        : { ...one, notes: quantizeNotes(one.notes, one, settings) },
    );
    // An edit can throw, and the reason is then shown in the panel. Success clears an earlier
    // message.
    try {
      engine.edit(change);
      note({ message: '' });
    } catch (problem) {
      note({ message: sentenceOf(problem, 'Quantizing failed') });
    }
  };

  return (
    <Disclosure title={`Quantize ${clip.asset ? 'audio timing' : 'MIDI notes'} · ${clip.name}`}>
      <Column gap={8}>
        <div className={css.bar}>
          <Slider
            label="Strength"
            {...{ max: 1, step: 0.01, value: own.strength, reading: percent(own.strength) }}
            onChange={({ target }) => set({ strength: target.valueAsNumber })}
          />
          <Slider
            label="Swing"
            {...{ max: 0.7, step: 0.01, value: own.swing, reading: percent(own.swing) }}
            onChange={({ target }) => set({ swing: target.valueAsNumber })}
          />
          <NumberField
            label="Only within (beats)"
            min={0}
            max={8}
            step={0.01}
            value={own.window}
            onValue={(window) => set({ window })}
          />
          {!clip.asset && (
            <CheckBox
              label="Quantize note ends"
              checked={own.ends}
              onChange={({ target }) => set({ ends: target.checked })}
            />
          )}
        </div>
        {clip.asset && <AudioTiming {...{ clip, settings, findings, note }} asset={clip.asset} />}
        {findings.message && <Notice tone="error">{findings.message}</Notice>}
        <div className={css.bar}>
          <Button tone="primary" disabled={locked || findings.busy || own.strength === 0} onClick={apply}>
            Apply {clip.asset ? 'slice quantization' : 'note quantization'}
          </Button>
          <p className={css.hint}>
            Uses the arrangement Grid. Strength 0% preserves timing; 100% reaches the grid. Q quick-quantizes MIDI
            starts.
          </p>
        </div>
      </Column>
    </Disclosure>
  );
}

type AudioTimingProps = {
  readonly clip: SongClip;
  readonly asset: string;
  readonly settings: QuantizeSettings;
  readonly findings: Findings;
  readonly note: (fields: Partial<Findings>) => void;
};

function AudioTiming({ clip, asset, settings, findings, note }: AudioTimingProps) {
  const { assets } = useStudio().engine;
  const [locked, tempo] = [useLocked(), useSong('tempo')];
  const [threshold, setThreshold] = useState(0.35);
  const [gap, setGap] = useState(0.08);
  const [typed, setTyped] = useState(0);
  // Beats to seconds, the unit of the markers: 8 beats at tempo 120 last 4 s.
  const duration = (clip.length * 60) / tempo;

  const detect = () => {
    // Marks the search as running before it starts, which also blocks Apply. Both outcomes below
    // must set busy back, or the panel would stay blocked.
    note({ busy: true, message: '' });
    // What is found replaces the earlier markers, those added by hand included, and starts out
    // fully chosen. After a failure the earlier markers stay.
    assets.transients({ asset, offset: clip.offset, duration }, threshold, gap).then(
      (found) => note({ ...found, chosen: found.markers, busy: false }),
      (problem) => note({ message: sentenceOf(problem, 'Detection failed'), busy: false }),
    );
  };
  // The set drops a marker that is already there, and the comparison is needed because sort
  // otherwise orders numbers as text, with 10 before 9. Adding 1 to 0.5 and 2 gives 0.5, 1, 2. The
  // typed value goes into both lists, so it arrives ticked. The button admits only values strictly
  // between 0 and the duration.
  const withTyped = (markers: readonly number[]) => [...new Set([...markers, typed])].sort((a, b) => a - b);
  return (
    <>
      <p className={css.hint}>
        Detect attacks, choose markers, then slice and move them to the current grid. Original audio stays intact; Undo
        restores the clip. Slicing keeps pitch, and may leave gaps in sustained material.
      </p>
      <div className={css.bar}>
        <Slider
          label="Detection threshold"
          max={1}
          step={0.01}
          value={threshold}
          onChange={({ target }) => setThreshold(target.valueAsNumber)}
        />
        <NumberField label="Minimum gap (sec)" min={0.02} max={2} step={0.01} value={gap} onValue={setGap} />
        <Button disabled={locked} busy={findings.busy} onClick={detect}>
          Detect transients
        </Button>
        <NumberField label="Add marker (seconds)" min={0} step={0.001} value={typed} onValue={setTyped} />
        <Button
          disabled={locked || typed <= 0 || typed >= duration}
          onClick={() => note({ markers: withTyped(findings.markers), chosen: withTyped(findings.chosen) })}
        >
          Add marker
        </Button>
      </div>
      <TimingPreview {...{ clip, tempo, settings, findings }} />
      <MarkerList findings={findings} locked={locked} onChosen={(chosen) => note({ chosen })} />
    </>
  );
}
