/** One of the program's own effects on a strip. */
export type BuiltinInsert = {
  readonly id: string;
  readonly kind: string;
  readonly bypass: boolean;
  readonly values: Readonly<Record<string, number>>;
};

/** In the order in which an editor shows them. Times in seconds, frequencies in Hz, trims in dB. */
const defaults = {
  reverb: { time: 1.8, tone: 6500, mix: 0.2, predelay: 0, lowcut: 20, size: 1, diffusion: 0.7, width: 1 },
  delay: { time: 0.35, feedback: 0.3, mix: 0.25, tempo: 120, sync: 0, division: 1, lowcut: 20, highcut: 7000 },
} as const;

export function newBuiltinInsert(kind: keyof typeof defaults, newId: () => string): BuiltinInsert {
  return { id: newId(), kind, bypass: false, values: { ...defaults[kind], input: 0, output: 0 } };
}
