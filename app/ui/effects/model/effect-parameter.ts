/** One knob of an effect. `optional`: it came later, and a stored insert may lack it. */
export type EffectParameter = {
  readonly name: string;
  readonly min: number;
  readonly max: number;
  /** Where it stands at first. */
  readonly value: number;
  readonly step: number;
  readonly optional?: true;
};

export type EffectParameters = Readonly<Record<string, EffectParameter>>;

/** `parameters`: in the order in which an editor shows them. */
type EffectDefinition<Key extends string> = {
  readonly name: string;
  readonly parameters: Readonly<Record<Key, EffectParameter>>;
};

/** It is on or off. */
export const isSwitch = ({ min, max, step }: EffectParameter): boolean => min === 0 && max === 1 && step === 1;

export const effectParam = (name: string, min: number, max: number, value: number, step = 0.01): EffectParameter => ({
  name,
  min,
  max,
  value,
  step,
});

export const optionalEffectParam = (...given: Parameters<typeof effectParam>): EffectParameter => ({
  ...effectParam(...given),
  optional: true,
});

/** Every effect ends with the two trims. */
export const defineEffect = <Key extends string>(
  name: string,
  own: Record<Key, EffectParameter>,
): EffectDefinition<Key | 'input' | 'output'> => ({
  name,
  parameters: {
    ...own,
    input: optionalEffectParam('Input trim (dB)', -24, 24, 0, 0.1),
    output: optionalEffectParam('Output trim (dB)', -24, 24, 0, 0.1),
  },
});
