/*
 * Shows a drum clip as rows of pads and columns of grid steps, sixteen steps to a page, where a
 * click adds or removes a note. The steps aren't stored: they are worked out from the clip's
 * length and the view's grid, and each cell looks up its own note in clip.notes. Changes write a
 * whole new list of notes back to the clip through studio.edit. Cells count beats from the clip's
 * start, while the step numbers compare song beats with the engine's position.
 */
import { Fragment, useState } from 'react';
import { Button, Row, Slider } from '../../../kit/index.ts';
import { randomUuid } from '../../../shell/engine/moment.ts';
import type { SongClip, SongNote } from '../../model/arrangement.ts';
import { type DrumPad, drumPadMap } from '../../model/instruments.ts';
import { fittedInto, noteAtStep, patchNote } from '../../model/note-edits.ts';
import { patchClip } from '../../model/song-edits.ts';
import bars from '../song-studio.module.css';
import { useLocked, useOfStudio, useStudio, useView } from '../use-studio.ts';
import css from './drum-sequencer.module.css';

const PAGE = 16;
/**
 * Steps beyond this aren't offered, however long the clip is; 256 makes 16 pages.
 */
const MOST_STEPS = 256;

export function DrumSequencer({ clip }: { readonly clip: SongClip }) {
  const studio = useStudio();
  const grid = useView('grid');
  const [wantedPage, setPage] = useState(0);
  // The small subtraction keeps a rounding error from adding an empty step: 16.0000000001 still
  // counts as 16. A real remainder does get one, so a length of 4.1 on a grid of 0.25 gives 16.4
  // and thus 17 steps.
  const count = Math.min(MOST_STEPS, Math.ceil(clip.length / grid - 1e-9));
  // A shorter clip or a coarser grid can leave the wanted page past the end, so it is limited here
  // at each render. With 20 steps, a wanted page 2 becomes floor(19 / 16) = 1.
  const page = Math.min(wantedPage, Math.floor((count - 1) / PAGE));
  // The end is exclusive. Page 2 of 40 steps runs from 32 to 40, which the header shows as 33–40.
  const [first, end] = [page * PAGE, Math.min((page + 1) * PAGE, count)];
  const steps = Array.from({ length: end - first }, (_, index) => first + index);
  return (
    <section className={bars.card} style={{ padding: 0 }} aria-label="Drum sequencer" data-part="note-editor">
      <header className={bars.bar}>
        <h4 className={bars.title}>Drum sequencer</h4>
        <Row>
          <Button disabled={page === 0} onClick={() => setPage(page - 1)}>
            Previous 16
          </Button>
          <span>
            Steps {first + 1}–{end} of {count}
          </span>
          <Button disabled={end >= count} onClick={() => setPage(page + 1)}>
            Next 16
          </Button>
        </Row>
        <span className={bars.hint}>Click a step to turn it on/off. Adjust its velocity below.</span>
      </header>
      <div className={css.grid}>
        <span className={css.number}>DRUM</span>
        {steps.map((step) => (
          <StepNumber key={step} step={step} start={clip.start + step * grid} grid={grid} />
        ))}
        {drumPadMap.map((pad) => (
          <Fragment key={pad.pitch}>
            <Button style={{ gridColumn: 1 }} onClick={() => void studio.preview(pad.pitch, 0.2)}>
              {pad.name}
            </Button>
            {steps.map((step) => (
              <Step key={step} clip={clip} pad={pad} step={step} />
            ))}
          </Fragment>
        ))}
      </div>
    </section>
  );
}

function StepNumber({ step, start, grid }: { readonly step: number; readonly start: number; readonly grid: number }) {
  // The start belongs to the step and the end to the next one, so a position right on a border
  // lights a single number.
  const sounds = useOfStudio(
    ({ engine: { state, position } }) => state === 'playing' && position >= start && position < start + grid,
  );
  return (
    <span className={css.number} data-sounds={sounds || undefined}>
      {step + 1}
    </span>
  );
}

function Step({
  clip,
  pad: { pitch, name },
  step,
}: {
  readonly clip: SongClip;
  readonly pad: DrumPad;
  readonly step: number;
}) {
  const studio = useStudio();
  const [locked, grid, velocity] = [useLocked(), useView('grid'), useView('velocity')];
  // Note beats count from the clip's start, so clip.start is left out here.
  const note = noteAtStep(clip.notes, pitch, step * grid);
  const write = (notes: readonly SongNote[]) => studio.edit(patchClip(clip.id, { notes }));
  const toggle = () => {
    // Removes by identity, which relies on noteAtStep returning the very object that is in
    // clip.notes. Another note on the same step stays.
    if (note) return write(clip.notes.filter((one) => one !== note));
    // A new note is one grid step long, and in a last, partial step that would pass the clip's
    // end: in a clip of 4.1 beats, step 16 on a grid of 0.25 runs from 4 to 4.25. It therefore
    // goes through fittedInto with the clip's length first.
    write([
      ...clip.notes,
      ...fittedInto(clip.length, { id: randomUuid(), beat: step * grid, length: grid, pitch, velocity }),
    ]);
  };
  return (
    <div className={css.cell} data-alternate={Math.floor(step / 4) % 2 === 1 || undefined}>
      <button
        type="button"
        className={css.step}
        aria-label={`${name} step ${step + 1}`}
        aria-pressed={note !== undefined}
        disabled={locked}
        onClick={toggle}
      />
      <Slider
        aria-label={`${name} velocity ${step + 1}`}
        {...{ min: 0.01, max: 1, step: 0.01, value: note?.velocity ?? velocity, disabled: locked || !note }}
        onChange={({ target }) => note && write(patchNote(clip.notes, note.id, { velocity: target.valueAsNumber }))}
      />
    </div>
  );
}
