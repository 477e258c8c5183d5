/** One knob of an effect. */
export type EffectParameter = {
  readonly name: string;
  readonly min: number;
  readonly max: number;
  /** Where it stands at first. */
  readonly value: number;
  readonly step: number;
  /** It came later, and a stored insert may lack it. */
  readonly optional?: true;
  /** It counts or chooses, and means nothing between two whole numbers. */
  readonly isWhole?: true;
  /** What its numbers stand for, from 0. They are offered as a list. */
  readonly choices?: readonly string[];
  /** What a switch says, where "OFF" and "ON" would say too little. */
  readonly words?: readonly [off: string, on: string];
};

export type EffectParameters = Readonly<Record<string, EffectParameter>>;

/** It is on or off. */
export const isSwitch = ({ min, max, step }: EffectParameter): boolean => min === 0 && max === 1 && step === 1;

export const effectParam = (name: string, min: number, max: number, value: number, step = 0.01): EffectParameter => ({
  name,
  min,
  max,
  value,
  step,
});

export const wholeEffectParam = (name: string, min: number, max: number, value: number): EffectParameter => ({
  ...effectParam(name, min, max, value, 1),
  isWhole: true,
});

/** Begins with the first. */
export const effectChoice = (name: string, choices: readonly string[]): EffectParameter => ({
  ...wholeEffectParam(name, 0, choices.length - 1, 0),
  choices,
});

export const asOptional = (parameter: EffectParameter): EffectParameter => ({ ...parameter, optional: true });

export const optionalEffectParam = (...given: Parameters<typeof effectParam>): EffectParameter =>
  asOptional(effectParam(...given));
