/*
 * Picks the control for one effect parameter: a choice if it lists choices, a button if it counts
 * as a switch, and otherwise a knob with a number field. The value belongs to the parent, which
 * gets each new number through `onChange`.
 */
import { Button, Choice, ParameterKnob } from '../../kit/index.ts';
import { type EffectParameter, isSwitch } from '../model/effect-parameter.ts';
import css from './parameter-control.module.css';
import { SteppedField } from './stepped-field.tsx';

/**
 * Looked up by the text in brackets in a parameter's name; text that is not listed here shows no
 * unit.
 */
const units: Readonly<Record<string, string>> = {
  Hz: 'Hz',
  seconds: 'sec',
  dB: 'dB',
  milliseconds: 'ms',
  cents: 'ct',
  semitones: 'st',
  BPM: 'BPM',
};

/**
 * A step of 0.5 gives one decimal and 0.01 gives two; anything finer gives four.
 */
const decimalsOf = (step: number): number => (step >= 1 ? 0 : step >= 0.1 ? 1 : step >= 0.01 ? 2 : 4);

type ParameterControlProps = {
  readonly effectName: string;
  readonly parameter: EffectParameter;
  readonly value: number;
  readonly onChange: (value: number) => void;
};

/** A list, a switch, or a knob with its number. */
export function ParameterControl({ effectName, parameter, value, onChange }: ParameterControlProps) {
  const { min, max, step, choices, words = ['OFF', 'ON'] } = parameter;
  const name = `${effectName} ${parameter.name}`;
  // "Attack (milliseconds)" splits into the caption "Attack" and the unit key "milliseconds". A
  // name without brackets is all caption.
  const [caption = '', inBrackets = ''] = parameter.name.split(/ \(|\)/);

  // The value of such a parameter is the index of the choice, not its text.
  if (choices) {
    return (
      <div className={css.choice}>
        <span>{caption}</span>
        <Choice
          aria-label={name}
          of={choices.map((choice, index) => [index, choice] as const)}
          value={value}
          onValue={onChange}
        />
      </div>
    );
  }
  // A switch holds 0 or 1, so `1 - value` flips it and `words[value]` names its state.
  if (isSwitch(parameter)) {
    return (
      <div className={css.choice}>
        <span>{caption}</span>
        <Button aria-label={name} pressed={value === 1} data-midi-learn onClick={() => onChange(1 - value)}>
          {words[value]}
        </Button>
      </div>
    );
  }
  // The name also decides how the knob turns: one that contains "Hz" is logarithmic, so renaming a
  // parameter can change more than its caption.
  return (
    <div className={css.turned}>
      <ParameterKnob
        {...{ caption, min, max, step, value, onChange }}
        label={`${name} dial`}
        logarithmic={parameter.name.includes('Hz')}
        resetValue={parameter.value}
        format={(turned) => turned.toFixed(decimalsOf(step))}
        withoutReading
      />
      <div className={css.number}>
        <SteppedField {...{ name, min, max, step, value, onChange }} />
        <span>{units[inBrackets]}</span>
      </div>
    </div>
  );
}
