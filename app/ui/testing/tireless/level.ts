import { expect, test } from 'vitest';
import { type Find, type House, type Level, playAgain, playServices, type Report, tellFind } from './operator.ts';

declare module 'vitest' {
  interface TaskMeta {
    /** What an evening came to, for `npm run tireless`. */
    tireless?: { readonly steps: number; readonly finds: readonly Find[] };
  }
}

/** What `npm run tireless` asks of each level. */
type Evening = {
  readonly level: string;
  /** Wall clock. */
  readonly until: number;
  /** Plays these alone. */
  readonly again?: readonly (readonly string[])[];
};

type Rehearsal = {
  /** A service each, the same at every build. */
  readonly seeds: readonly number[];
  /** For each of the seeds. */
  readonly steps: number;
  /** Once broke a rule. Each is the regression test of its mend. */
  readonly mended: readonly (readonly string[])[];
  /** Breaks one still, and is walked around. */
  readonly known?: readonly (readonly string[])[];
};

const wish = import.meta.env.VITE_TIRELESS;
const evening: Evening | undefined = wish && JSON.parse(wish);
/** However long the level took to load. */
const SHORTEST_MS = 5000;
/** What was found when the time is up is still cut down. */
const LAST_ORDERS_MS = 5000;
/** For the steps of a test: a busy machine takes ten times as long. */
const PATIENCE = { timeout: 900_000 };
/** A level may set the clock that everybody else reads. */
const now = performance.now.bind(performance);

/** The level's tests: short ones that are the same each time, or on demand an evening that finds what it can. */
export function playLevel<H extends House>(level: Level<H>, { seeds, steps, mended, known = [] }: Rehearsal): void {
  if (evening) {
    const length = Math.max(SHORTEST_MS, evening.until - Date.now());
    const tell = (find: Find) => console.log(`${evening.level}: ${tellFind(find)}\n`);
    test('an evening', { timeout: length + 600_000 }, async ({ task }) => {
      const { steps, finds } = evening.again
        ? await repeat(level, evening.again)
        : await play(level, length, known, tell);
      if (evening.again) finds.forEach(tell);
      task.meta.tireless = { steps, finds };
    });
    return;
  }

  test('what was mended stays so', PATIENCE, async () => {
    const { finds } = await repeat(level, mended);
    expect(finds.map(tellFind).join('\n\n')).toBe('');
  });

  test.each(seeds)('no service breaks a rule: %i', PATIENCE, async (seed) => {
    const { finds } = await playServices(level, { seed, steps, known });
    expect(finds.map(tellFind).join('\n\n')).toBe('');
  });
}

function play<H extends House>(
  level: Level<H>,
  length: number,
  known: Rehearsal['known'],
  found: (find: Find) => void,
): Promise<Report> {
  const end = now() + length;
  return playServices(level, {
    seed: Math.floor(Math.random() * 2 ** 31),
    steps: Number.POSITIVE_INFINITY,
    known,
    isOver: () => now() > end,
    isLate: () => now() > end + LAST_ORDERS_MS,
    found,
  });
}

async function repeat<H extends House>(level: Level<H>, sequences: readonly (readonly string[])[]) {
  const finds: Find[] = [];
  let steps = 0;
  for (const lines of sequences) {
    const { broken, taken, missed } = await playAgain(level, lines);
    steps += taken.length;
    if (broken) finds.push({ ...broken, lines: taken });
    // A sequence that nobody can play any more proves nothing.
    else if (missed.length > 0) finds.push({ rule: 'Each step can be taken', complaint: missed.join('; '), lines });
  }
  return { steps, finds };
}
