type Curve = { readonly threshold: number; readonly ratio: number; readonly knee: number };

/** By how many dB, 0 or less, a steady level is turned down. */
export function compression(level: number, { threshold, ratio, knee }: Curve): number {
  const over = level - threshold;
  if (Math.abs(over) < knee / 2) return ((1 / ratio - 1) * (over + knee / 2) ** 2) / (2 * knee);
  return over > 0 ? (1 / ratio - 1) * over : 0;
}
