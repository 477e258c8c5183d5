/*
 * Lets the operator choose how a source loses its background, and tune the chosen method. The
 * panel holds no state: each render reads the settings from `value`, and each control hands a
 * complete new set to `onChange`, which the owner has to pass back in. Only the controls of the
 * current method are drawn. The line about the AI model comes from a signal of the analysis engine
 * instead, not from these settings.
 */
import { Button, Choice, ColorField, Group, Row, Slider, StatusLine } from '../../kit/index.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { personAnalysis } from '../engine/person-analysis.ts';
import {
  type BackgroundRemovalSettings,
  defaultBackgroundRemoval,
  readBackgroundRemoval,
} from '../model/background-removal.ts';
import css from './editors.module.css';

type RemovalProps = {
  /**
   * May be undefined for a source that never had a key; readBackgroundRemoval turns it into
   * settings that can be shown.
   */
  readonly value: BackgroundRemovalSettings | undefined;
  readonly onChange: (removal: BackgroundRemovalSettings) => void;
};

/**
 * The keys are the values of `mode` and go into the settings as they are; only the texts are free
 * to change.
 */
const methods = {
  off: 'Off / original video',
  chroma: 'Chroma key',
  ai: 'AI person cutout / performance safe',
};

/** Another method keeps the settings of the others, so that trying one loses nothing. */
export function BackgroundRemovalPanel({ value, onChange }: RemovalProps) {
  const removal = readBackgroundRemoval(value);
  // The whole set is sent, not just the part. With the method changed from chroma to AI, the key
  // colour and tolerance stay in it and are there again on the way back.
  const change = (part: Partial<BackgroundRemovalSettings>): void => onChange({ ...removal, ...part });
  // The threshold runs from 0.1 to 0.9 and so reaches neither end; the other three go up to 1.
  // `valueAsNumber` keeps the field a number, which `toFixed` needs at the next render.
  const slider = (label: string, field: 'tolerance' | 'softness' | 'spill' | 'threshold') => (
    <Slider
      label={label}
      {...(field === 'threshold'
        ? { 'aria-label': 'AI subject threshold', min: 0.1, max: 0.9 }
        : { 'aria-label': `Chroma ${field}`, max: 1 })}
      step={0.01}
      value={removal[field]}
      reading={removal[field].toFixed(2)}
      onChange={({ target }) => change({ [field]: target.valueAsNumber })}
    />
  );
  return (
    <Group title="Background removal">
      <Choice
        label="Method"
        aria-label="Background removal method"
        of={methods}
        value={removal.mode}
        onValue={(mode) => change({ mode })}
      />
      {removal.mode === 'chroma' && (
        <>
          <Row wrap style={{ alignItems: 'flex-end' }}>
            <Button onClick={() => change({ color: '#00ff00' })}>Green screen</Button>
            <Button onClick={() => change({ color: '#0000ff' })}>Blue screen</Button>
            <ColorField
              label="Key color"
              aria-label="Chroma key color"
              value={removal.color}
              onChange={({ target }) => change({ color: target.value })}
            />
          </Row>
          {slider('Similarity', 'tolerance')}
          {slider('Edge softness', 'softness')}
          {slider('Spill suppression', 'spill')}
        </>
      )}
      {removal.mode === 'ai' && (
        <>
          <AnalysisStatus />
          {slider('Subject edge', 'threshold')}
          <p className={css.note}>
            People only. On-device, shared low-resolution analysis; live video never waits for a mask. AI reduces its
            rate or bypasses itself if processing is too slow.
          </p>
        </>
      )}
      <Row style={{ justifyContent: 'space-between' }}>
        <p className={css.note}>Transparent cutout reveals the background or layers underneath.</p>
        <Button onClick={() => onChange(defaultBackgroundRemoval())}>Reset removal</Button>
      </Row>
    </Group>
  );
}

/**
 * One text for each stage that the analysis reports; a new stage needs an entry here.
 */
const stages = {
  idle: 'AI loads when the video is ready',
  loading: 'Loading local AI model',
  ready: 'AI active / adaptive shared analysis',
};

/**
 * Drawn only while the method is AI, so the signal is followed only then. An error takes the place
 * of the stage text. The engine is one shared object: Retry resets it for whoever else uses it,
 * not just for this source.
 */
function AnalysisStatus() {
  const { stage, error } = useSignal(personAnalysis.status);
  return (
    <Row style={{ justifyContent: 'space-between' }}>
      <StatusLine tone={error ? 'failure' : 'news'}>{error || stages[stage]}</StatusLine>
      <Button onClick={() => personAnalysis.resetPersonAnalysis()}>Retry AI</Button>
    </Row>
  );
}
