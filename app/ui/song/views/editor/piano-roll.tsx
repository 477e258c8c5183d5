/*
 * Lays out the piano roll editor: tools and zoom on top, a scrolling area with keys, bar ruler and
 * note lanes, and number fields for a single selected note below. The component owns the zoom and
 * the key height and hands them to usePianoRoll and to the lanes, so that pointer work and drawing
 * use one scale. The roll it gets back carries the tool, the selection and the edits, and the
 * parts share it. Styles receive the same sizes as CSS properties.
 */
import { type CSSProperties, memo, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { clamp } from '../../../../shared/clamp.ts';
import { Button, NumberField, Row, Slider, TimeMark } from '../../../kit/index.ts';
import { useSight } from '../../../recorder/views/use-sight.ts';
import { BEATS_A_BAR, type SongClip } from '../../model/arrangement.ts';
import { isBlackKey, pitchName } from '../../model/instruments.ts';
import { patchNote } from '../../model/note-edits.ts';
import bars from '../song-studio.module.css';
import { useLocked, useStudio, useView } from '../use-studio.ts';
import { shown } from './clip-toolbar.tsx';
import css from './piano-roll.module.css';
import { RollLanes } from './piano-roll-lanes.tsx';
import { type Roll, tools, usePianoRoll } from './use-piano-roll.ts';

/** Pixels. */
const KEYS = 70;
/**
 * Pixels per beat. These are the limits of the zoom slider and of the automatic fit alike.
 */
const ZOOM = { min: 30, max: 500 };
/** The key that stands at the top of an empty clip. */
const FIRST_SEEN = 72;

/**
 * From 127 down to 0, the same order in which the lanes place their rows; the keys would stand
 * beside the wrong notes otherwise.
 */
const pitches = Array.from({ length: 128 }, (_, row) => 127 - row);
/**
 * The zoom at which the clip fills the width beside the keys. A width of 870 and 16 beats give
 * (870 - 70) / 16 = 50. One beat would give 800 and is held at 500; 64 beats would give 12.5 and
 * are held at 30, so the area scrolls. A width of 0, as before the first measurement, counts as
 * 600.
 */
const fitting = (width: number, beats: number) => clamp(((width || 600) - KEYS) / beats, ZOOM.min, ZOOM.max);

export function PianoRoll({ clip }: { readonly clip: SongClip }) {
  const root = useRef<HTMLElement>(null);
  const area = useRef<HTMLDivElement>(null);
  const sight = useSight(area);
  const [zoom, setZoom] = useState(80);
  const [keyHeight, setKeyHeight] = useState(20);
  const roll = usePianoRoll(clip, { zoom, keyHeight }, root);
  const grid = useView('grid');

  // Fits the clip again when the width or the clip's length changes, which replaces a zoom set by
  // hand. As a layout effect it runs before the browser paints, so the old scale doesn't flash up.
  useLayoutEffect(() => setZoom(fitting(sight.width, clip.length)), [sight.width, clip.length]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: only for another clip, never under the drawing hand
  useEffect(() => {
    // Two above the highest pitch, to leave some room over it. The start value of 0 lets low notes
    // count, and FIRST_SEEN is used only when there are no notes.
    const top = clip.notes.reduce(
      (most, { pitch }) => Math.max(most, pitch + 2),
      clip.notes.length > 0 ? 0 : FIRST_SEEN,
    );
    // Also scrolls back to the clip's start. A highest pitch of 60 makes top 62, which is (127 -
    // 62) * 20 = 1300 px down at the first key height. Pitch 127 gives a negative offset, which
    // the browser treats as 0.
    area.current?.scrollTo(0, (127 - top) * keyHeight);
    setZoom(fitting(area.current?.clientWidth ?? 0, clip.length));
  }, [clip.id]);

  const bar = BEATS_A_BAR * zoom;
  // Only bars in sight get a mark. With bars of 320 px, a clip of 1280 px and 700 to 1500 px in
  // sight, the first is floor(700 / 320) = 2 and the count is ceil(1280 / 320) - 2 = 2, labelled
  // Bar 3 and Bar 4.
  const firstBar = Math.max(0, Math.floor(sight.across.start / bar));
  const barCount = Math.ceil(Math.min(clip.length * zoom, sight.across.end) / bar) - firstBar;
  // React's style type doesn't know custom properties, which is why this object is cast where it
  // is used.
  const sizes = {
    '--keys': `${KEYS}px`,
    '--key': `${keyHeight}px`,
    '--bar': `${bar}px`,
    '--beat': `${zoom}px`,
    '--step': `${grid * zoom}px`,
  };
  return (
    <section
      ref={root}
      className={bars.card}
      style={{ padding: 0 }}
      aria-label="Piano roll editor"
      data-piano-roll
      data-part="note-editor"
      // biome-ignore lint/a11y/noNoninteractiveTabindex: it takes the roll's keys
      tabIndex={0}
      onKeyDown={roll.pressKey}
    >
      <header className={bars.bar}>
        <h4 className={bars.title}>Piano roll</h4>
        <RollTools roll={roll} />
        <Button onClick={() => setZoom(fitting(sight.width, clip.length))}>Fit pattern</Button>
        <Slider
          {...ZOOM}
          label="Horizontal zoom"
          aria-label="Piano roll zoom"
          value={zoom}
          onChange={({ target }) => setZoom(target.valueAsNumber)}
        />
        <Slider
          label="Key height"
          min={16}
          max={28}
          value={keyHeight}
          onChange={({ target }) => setKeyHeight(target.valueAsNumber)}
        />
      </header>
      <div ref={area} className={css.area} style={sizes as CSSProperties}>
        <div className={css.content} style={{ gridTemplateColumns: `${KEYS}px ${clip.length * zoom}px` }}>
          <span className={css.corner}>KEY</span>
          <div className={css.ruler}>
            {Array.from({ length: barCount }, (_, index) => firstBar + index).map((index) => (
              <TimeMark key={index} at={index * bar}>
                Bar {index + 1}
              </TimeMark>
            ))}
          </div>
          <Keys />
          <RollLanes {...{ clip, roll, zoom, keyHeight, sight }} />
        </div>
      </div>
      <div className={bars.bar} style={{ minHeight: 'var(--control)' }}>
        <p className={bars.hint} style={{ flex: '1 1 320px' }}>
          Draw: click the grid. Drag notes to move; drag their right edge to resize. Ctrl-click selects more; Select
          tool drags a note selection. Alt-drag copies. Velocity is below.
        </p>
        <NoteFields roll={roll} />
      </div>
    </section>
  );
}

function RollTools({ roll }: { readonly roll: Roll }) {
  // Delete calls remove through an arrow function so that the click event isn't passed to it as an
  // argument. Selecting and changing tools stay possible while the studio is locked; quantizing
  // and deleting don't.
  const locked = useLocked();
  return (
    <>
      <Row gap={2}>
        {(['draw', 'select', 'erase'] as const).map((tool) => (
          <Button
            key={tool}
            title={`${tools[tool]}  ${tools[tool][0]}`}
            pressed={tool === roll.tool}
            onClick={() => roll.setTool(tool)}
          >
            {tools[tool]}
          </Button>
        ))}
      </Row>
      <Row>
        <span className={css.count}>{roll.selected.length} selected</span>
        <Button onClick={roll.selectAll}>Select all</Button>
        <Button disabled={locked || roll.notes.length === 0} onClick={roll.quantize}>
          Quantize selection
        </Button>
        <Button disabled={locked || roll.selected.length === 0} onClick={() => roll.remove()}>
          Delete notes…
        </Button>
      </Row>
    </>
  );
}

/**
 * It takes no props, so memo spares the 128 buttons a new render whenever the roll zooms, scrolls
 * or changes its notes.
 */
const Keys = memo(function Keys() {
  const studio = useStudio();
  return (
    <div className={css.keys}>
      {pitches.map((pitch) => (
        <button
          key={pitch}
          type="button"
          tabIndex={-1}
          data-black={isBlackKey(pitch) || undefined}
          onClick={() => void studio.preview(pitch, 0.25)}
        >
          {pitchName(pitch)}
        </button>
      ))}
    </div>
  );
});

/** The song's own rules refuse a note that would leave its clip or the keyboard. */
function NoteFields({ roll }: { readonly roll: Roll }) {
  const [locked, grid] = [useLocked(), useView('grid')];
  // The fields need exactly one selected note: with none the first is undefined, and with two or
  // more the second is set, and either way nothing is shown.
  const [note, other] = roll.selected;
  if (!note || other) return null;
  // Time fields move by the view's grid, pitch by one semitone. The beat counts from the clip's
  // start, not the song's.
  const steps = { beat: grid, length: grid, pitch: 1, velocity: 0.01 };
  return (['beat', 'length', 'pitch', 'velocity'] as const).map((field) => (
    <NumberField
      key={field}
      label={field}
      aria-label={`Selected note ${field}`}
      {...{ step: steps[field], value: shown(note[field]), disabled: locked }}
      onValue={(value) => roll.write(patchNote(roll.notes, note.id, { [field]: value }))}
    />
  ));
}
