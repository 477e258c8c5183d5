export type GradeWheel = {
  /** Red, green, blue; -1 to 1. */
  readonly rgb: readonly [number, number, number];
  /** -1 to 1. */
  readonly master: number;
};

/** 2 to 24 points between 0 and 1, from left to right. */
export type GradeCurve = readonly { readonly x: number; readonly y: number }[];

export type GradeCurveKey =
  'luma' | 'red' | 'green' | 'blue' | 'hueHue' | 'hueSat' | 'hueLuma' | 'lumaSat' | 'satSat' | 'satLuma';

/** How the colours of a picture are changed. */
export type ColorGrade = {
  readonly version: 1;
  readonly enabled: boolean;
  /** 0 to 1. */
  readonly strength: number;
  /** Stops, -4 to 4. */
  readonly exposure: number;
  /** 0 to 2. */
  readonly contrast: number;
  /** 0.05 to 0.95. */
  readonly pivot: number;
  /** 0 to 2. */
  readonly saturation: number;
  /** -1 to 1. */
  readonly temperature: number;
  /** -1 to 1. */
  readonly tint: number;
  readonly wheels: Readonly<Record<'lift' | 'gamma' | 'gain' | 'offset', GradeWheel>>;
  readonly curves: Readonly<Record<GradeCurveKey, GradeCurve>>;
};
