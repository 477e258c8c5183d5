/*
 * Edits a list of EQ bands that the parent owns. The curve, the numbered buttons and the controls
 * of the selected band all read `bands`, and a change goes out through `onChange` as a whole new
 * list. Only the index of the chosen band is state here, shared by the curve and the buttons.
 * Adding from the button or from the curve runs through the same `add`, which also selects the new
 * band.
 */
import { Plus } from 'lucide-react';
import { useState } from 'react';
import { eqBandColor } from '../../kit/eq-curve.tsx';
import { Button, CheckBox, Choice, EqCurve, Icon, NumberField, Row } from '../../kit/index.ts';
import { randomUuid } from '../../shell/engine/moment.ts';
import { isCut, MOST_BANDS, type StudioBand, withBandAdded } from '../model/eq-bands.ts';
import css from './eq-editor.module.css';

type EqEditorProps = {
  readonly bands: readonly StudioBand[];
  readonly onChange: (bands: readonly StudioBand[]) => void;
  /** With slopes, and bands for one side. */
  readonly advanced?: boolean;
  readonly bypass?: boolean;
  /** Hz of the channel's own high-pass. */
  readonly hpf?: number;
};

export function EqEditor({ bands, onChange, advanced = true, bypass = false, hpf = 0 }: EqEditorProps) {
  const [chosen, select] = useState(0);
  // The list can become shorter from outside, so the index is capped: 5 chosen with three bands
  // left selects 2. An empty list gives -1, `band` is then undefined and no controls are drawn.
  const selected = Math.min(chosen, bands.length - 1);
  const band = bands[selected];
  // Disabled bands keep their button but do not count towards `MOST_BANDS`, so turning one off
  // makes room for another.
  const enabled = bands.filter((one) => one.enabled).length;

  // Builds a new array and one new band; the other band objects pass through as they are. Nothing
  // in `bands` is changed in place.
  const change = (index: number, changed: Partial<StudioBand>) =>
    onChange(bands.map((one, at) => (at === index ? { ...one, ...changed } : one)));
  // When `withBandAdded` returns nothing, list and selection both stay as they are. The index to
  // select comes from its result, so nothing here relies on the new band being the last.
  const add = (place: Pick<StudioBand, 'frequency' | 'gain'>) => {
    const added = withBandAdded(bands, place, randomUuid);
    if (!added) return;
    onChange(added.bands);
    select(added.index);
  };

  return (
    <div className={css.editor}>
      <Row gap={12}>
        <strong>
          {enabled} / {MOST_BANDS} bands
        </strong>
        <Button disabled={enabled >= MOST_BANDS} onClick={() => add({ frequency: 1000, gain: 0 })}>
          <Icon of={Plus} />
          Add band
        </Button>
        <span className={css.hint}>Double-click to add · drag to shape · scroll for Q</span>
      </Row>
      <EqCurve {...{ bands, selected, bypass, hpf }} onSelect={select} onBand={change} onAdd={add} />
      <div className={css.bands}>
        {bands.map((one, index) => (
          <Button
            key={one.id}
            icon
            aria-label={`Select EQ band ${index + 1}`}
            pressed={index === selected}
            tone={one.enabled ? 'plain' : 'quiet'}
            style={one.enabled ? { color: eqBandColor(index) } : undefined}
            onClick={() => select(index)}
          >
            {index + 1}
          </Button>
        ))}
      </div>
      {band && <BandControls band={band} advanced={advanced} onChange={(changed) => change(selected, changed)} />}
      <p className={css.note}>
        {advanced
          ? 'Response shows the combined filter shapes; per-band Left/Right/Mid/Side targeting can produce different channel responses.'
          : 'Channel EQ · stereo-linked filters · 12 dB/oct cuts'}
      </p>
    </div>
  );
}

/**
 * The keys are the stored types, and the `Record` makes the compiler ask for a name whenever a
 * type is added. The cuts are named for what they take away, so `highpass` reads as "Low cut".
 */
const shapes: Readonly<Record<StudioBand['type'], string>> = {
  peaking: 'Bell',
  lowshelf: 'Low shelf',
  highshelf: 'High shelf',
  highpass: 'Low cut',
  lowpass: 'High cut',
  notch: 'Notch',
  bandpass: 'Band pass',
};

/**
 * The number of stages is what a band stores, and the text is derived from it: 3 stages read as 36
 * dB/oct. A band without a slope is shown as 1, which is 12 dB/oct.
 */
const slopes = [1, 2, 3, 4].map((stages) => [stages, `${12 * stages} dB/oct`] as const);

/**
 * A band stores the place in this list, 0 for Stereo up to 4 for Side. Changing the order would
 * change the meaning of bands that are already stored.
 */
const sides = ['Stereo', 'Left', 'Right', 'Mid', 'Side'].map((words, side) => [side, words] as const);

type BandControlsProps = {
  readonly band: StudioBand;
  readonly advanced: boolean;
  readonly onChange: (changed: Partial<StudioBand>) => void;
};

/**
 * Each control reports just the field it changes, and `change` in the editor above merges that
 * into the selected band.
 */
function BandControls({ band, advanced, onChange }: BandControlsProps) {
  // The type of `key` limits this to the band's numeric fields, so the value can go straight into
  // a number field.
  const number = (label: string, key: 'frequency' | 'gain' | 'q', min: number, max: number, step: number) => (
    <NumberField {...{ label, min, max, step }} value={band[key]} onValue={(value) => onChange({ [key]: value })} />
  );
  return (
    <div className={css.controls}>
      <CheckBox
        label="Enabled"
        checked={band.enabled}
        onChange={({ target }) => onChange({ enabled: target.checked })}
      />
      <Choice label="Shape" of={shapes} value={band.type} onValue={(type) => onChange({ type })} />
      {number('Frequency', 'frequency', 20, 20_000, 1)}
      {number('Gain', 'gain', -24, 24, 0.1)}
      {number('Q', 'q', 0.1, 24, 0.01)}
      {advanced && (
        <>
          <Choice
            label="Slope"
            of={slopes}
            value={band.slope ?? 1}
            disabled={!isCut(band)}
            onValue={(slope) => onChange({ slope })}
          />
          <Choice label="Process" of={sides} value={band.channel ?? 0} onValue={(channel) => onChange({ channel })} />
        </>
      )}
    </div>
  );
}
