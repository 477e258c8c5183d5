/*
 * Draws the controls for sound and the time ruler with made-up signals. Knobs and fader go through
 * the `States` table and share one value per row, so turning one moves its whole row. The meters
 * read from sources that never change, and the equaliser edits a copy of a fixed list of bands.
 */
import { useState } from 'react';
import type { CurveBand } from '../eq-response.ts';
import { EqCurve, Fader, Meter, Panel, ParameterKnob, Playhead, Row, TimeMark } from '../index.ts';
import css from './page.module.css';
import { States, states } from './states.tsx';

/**
 * A source in the shape a meter reads: `get` gives the level, `subscribe` returns the function
 * that ends the subscription. The level never changes, so listeners are not kept or called.
 */
const steady = (db: number) => ({ get: () => db, subscribe: () => () => {} });
/**
 * Made outside the component, so a redraw hands the meters the same sources. Their levels serve as
 * React keys and must differ.
 */
const levels = [steady(-20), steady(-8), steady(-1)];

const voice: readonly CurveBand[] = [
  { enabled: true, type: 'highpass', frequency: 90, gain: 0, q: 0.7 },
  { enabled: true, type: 'peaking', frequency: 300, gain: -6, q: 1.2 },
  { enabled: true, type: 'highshelf', frequency: 6000, gain: 4, q: 0.7 },
];

/**
 * Changes build a new array, so `voice` stays as it is. Changing band 1 with a gain of -3 keeps
 * its 300 Hz and its q of 1.2. A new band goes to the end, so the indices of the others, and with
 * them `selected`, still hold.
 */
function Equaliser() {
  const [bands, setBands] = useState(voice);
  const [selected, select] = useState(1);
  return (
    <EqCurve
      bands={bands}
      selected={selected}
      onSelect={select}
      onBand={(index, change) => setBands(bands.map((band, at) => (at === index ? { ...band, ...change } : band)))}
      onAdd={(place) => setBands([...bands, { ...place, enabled: true, type: 'peaking', q: 1 }])}
    />
  );
}

export function SoundControls() {
  const [level, setLevel] = useState(0.8);
  const [tone, setTone] = useState(1000);
  const [pan, setPan] = useState(-0.4);
  // Takes the error column out, which leaves five: rest, hover, active, focus and disabled.
  const { error: _, ...knobStates } = states.field;
  return (
    <Panel title="Sound">
      <States
        of={knobStates}
        rows={{
          knob: (state) => (
            <ParameterKnob
              {...state}
              {...{ label: 'Tone', caption: 'Tone', min: 20, max: 20_000, step: 1, resetValue: 1000 }}
              logarithmic
              value={tone}
              format={(hertz) => `${hertz} Hz`}
              onChange={setTone}
            />
          ),
          compact: (state) => (
            <ParameterKnob
              {...state}
              {...{ label: 'Pan', caption: 'PAN', min: -1, max: 1, step: 0.01, resetValue: 0 }}
              compact
              value={pan}
              onChange={setPan}
            />
          ),
          // The marks pair a text in decibels with a factor: half the level is 20 · log10(0.5),
          // about −6, and silence is −∞. The top, 1.25, lies about 2 dB above the mark 0.
          fader: (state) => (
            <Row style={{ height: 140, alignItems: 'stretch' }}>
              <Fader
                {...state}
                aria-label="Level"
                max={1.25}
                value={level}
                reading={level.toFixed(2)}
                scale={[
                  ['0', 1],
                  ['−6', 0.5],
                  ['−∞', 0],
                ]}
                onValue={setLevel}
              />
            </Row>
          ),
        }}
      />
      {levels.map((source) => (
        <Meter key={source.get()} aria-label="Peak" lying source={source} level={Number} />
      ))}
      <Equaliser />
    </Panel>
  );
}

export function Rulers() {
  // Five marks span 40 seconds: quarter 3 stands at 75% and reads "30s". On that scale the
  // playheads at 32% and 68% stand at 12.8 and 27.2 seconds.
  return (
    <Panel title="Time ruler">
      <div className={css.ruler}>
        {[0, 1, 2, 3, 4].map((quarter) => (
          <TimeMark key={quarter} at={`${quarter * 25}%`} last={quarter === 4}>
            {quarter * 10}s
          </TimeMark>
        ))}
        <Playhead style={{ left: '32%' }} />
        <Playhead recording style={{ left: '68%' }} />
      </div>
    </Panel>
  );
}
