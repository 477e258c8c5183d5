/**
 * An operator who never sleeps: plays random services, and looks after each step whether the house's rules still hold.
 * What breaks one is cut down to its shortest sequence, told as lines that can be played again, and walked around from
 * then on.
 */

/** Chooses one of several. Its name finds the same one when the step is taken again. */
export type Pick = <T>(from: readonly T[], nameOf?: (one: T, place: number) => string) => T;

/**
 * Something that can be done now. First it chooses what with, then it returns what does it. All names go by place
 * ("strip 2"), never by an id, which is another one at each opening.
 */
export type Action = { readonly name: string; prepare(pick: Pick): () => unknown };

/** A production that was just opened, with nothing left over from the one before. */
export interface House {
  /** All that anybody can do now. */
  actions(): readonly Action[];
  /** Waits until a step has had its effect, where that takes a while. */
  settle?(): Promise<void>;
  close(): unknown;
}

export type Rule<H extends House> = {
  /** In words that an operator would sign. */
  readonly sentence: string;
  /** Looks before a step. What it returns looks again afterwards, and tells what is wrong. */
  watch(house: H, step: string): () => string | undefined;
};

/** A service that stays in one place, or has only a few actors, finds more than a free one. */
export type Beginning = {
  readonly lines: readonly string[];
  /** The names of the actions that are chosen afterwards. Without them, any. */
  readonly actors?: readonly string[];
};

export type Level<H extends House> = {
  open(): H | Promise<H>;
  readonly rules: readonly Rule<H>[];
  /** How many steps a service has, until the next one begins anew. */
  readonly length: number;
  /** Each service begins as the next of these. */
  readonly beginnings?: readonly Beginning[];
  /** Where there is more to choose from than an evening can play: what was never chosen comes first. */
  readonly isVast?: boolean;
};

export type Find = {
  readonly rule: string;
  readonly complaint: string;
  /** The shortest sequence that shows it, a line for each step. */
  readonly lines: readonly string[];
};

export type Report = {
  readonly steps: number;
  readonly finds: readonly Find[];
  /** What was seen once, and not when it was played again. */
  readonly unrepeated: readonly Find[];
};

type Errand = {
  /** The same number plays the same services. */
  readonly seed: number;
  readonly steps: number;
  /** Sequences to walk around, each as the lines of a find. */
  readonly known?: readonly (readonly string[])[];
  /** Ends the evening early. */
  isOver?(): boolean;
  /** Then nothing is cut down any further. */
  isLate?(): boolean;
  /** Hears of a find at once. */
  found?(find: Find): void;
};

type Broken = { readonly rule: string; readonly complaint: string };

const BETWEEN = ' › ';
const NO_STEP_FAILS = 'No step ends in an error';
/** How many of all that can act do so in a service. Where few act, what they do meets more often. */
const casts = [1, 0.5, 0.25] as const;
/** How often a find is played again at most, to cut it down. */
const MOST_REPEATS = 150;

class NotThere extends Error {}

/** Even numbers from 0 to 1, the same for the same seed. */
export function randomFrom(seed: number): () => number {
  let state = seed >>> 0;
  return () => {
    state = (state + 0x6d2b79f5) >>> 0;
    let mixed = Math.imul(state ^ (state >>> 15), state | 1);
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61);
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 2 ** 32;
  };
}

const nameByPlace = (one: unknown, place: number): string =>
  typeof one === 'object' || typeof one === 'function' ? `${place + 1}` : String(one);

/** Chooses at random, and notes the names. Where something was never chosen, as `done` counts it, that comes first. */
function pickAtRandom(random: () => number, names: string[], done?: ReadonlyMap<string, number>): Pick {
  return (from, nameOf = nameByPlace) => {
    const fresh = [...from.keys()].filter((place) => {
      const one = from[place] as (typeof from)[number];
      return done && !done.has([...names, nameOf(one, place)].join(BETWEEN));
    });
    const places = fresh.length > 0 ? fresh : [...from.keys()];
    const place = places[Math.floor(random() * places.length)];
    if (place === undefined) throw new NotThere('nothing to choose from');
    const one = from[place] as (typeof from)[number];
    names.push(nameOf(one, place));
    return one;
  };
}

/** Chooses what these names say. */
function pickByName(names: readonly string[]): Pick {
  const left = [...names];
  return (from, nameOf = nameByPlace) => {
    const name = left.shift();
    const place = from.findIndex((one, at) => nameOf(one, at) === name);
    if (place < 0) throw new NotThere(`“${name}” isn't there`);
    return from[place] as (typeof from)[number];
  };
}

/** What does the line now; nothing if nobody can. */
function prepareLine(house: House, line: string): (() => unknown) | undefined {
  const [name, ...names] = line.split(BETWEEN);
  try {
    return house
      .actions()
      .find((action) => action.name === name)
      ?.prepare(pickByName(names));
  } catch (problem) {
    if (problem instanceof NotThere) return undefined;
    throw problem;
  }
}

/** In what is known, `…` stands for anything. */
function isLike(step: string | undefined, known: string | undefined): boolean {
  if (!known?.includes('…')) return step === known;
  const [start = '', ...rest] = known.split('…');
  return (
    step?.startsWith(start) === true && rest.every((part) => step.includes(part)) && step.endsWith(rest.at(-1) ?? '')
  );
}

/** Whether the path has all steps of the other one in their order, and ends with its last. */
function completes(path: readonly string[], known: readonly string[]): boolean {
  if (known.length === 0 || !isLike(path.at(-1), known.at(-1))) return false;
  let at = 0;
  for (const step of path) if (at < known.length && isLike(step, known[at])) at += 1;
  return at === known.length;
}

const told = (problem: unknown): string =>
  problem instanceof Error ? (problem.stack ?? problem.message) : `${problem}`;

/** What can't even be looked at is wrong, too. */
function complaintOf(look: () => string | undefined): string | undefined {
  try {
    return look();
  } catch (problem) {
    return told(problem);
  }
}

async function take<H extends House>(
  { rules }: Level<H>,
  house: H,
  line: string,
  act: () => unknown,
): Promise<Broken | undefined> {
  const looks = rules.map((rule) => ({ rule: rule.sentence, look: rule.watch(house, line) }));
  try {
    await act();
    await house.settle?.();
  } catch (problem) {
    return { rule: NO_STEP_FAILS, complaint: told(problem) };
  }
  for (const { rule, look } of looks) {
    const complaint = complaintOf(look);
    if (complaint !== undefined) return { rule, complaint };
  }
  return undefined;
}

/**
 * Plays these lines in a production of their own, until something breaks. A step that nobody can take is left out, and
 * told as missed.
 */
export async function playAgain<H extends House>(
  level: Level<H>,
  lines: readonly string[],
): Promise<{ readonly broken?: Broken; readonly taken: readonly string[]; readonly missed: readonly string[] }> {
  const house = await level.open();
  const [taken, missed]: [string[], string[]] = [[], []];
  try {
    for (const line of lines) {
      const act = prepareLine(house, line);
      if (!act) {
        missed.push(line);
        continue;
      }
      taken.push(line);
      const broken = await take(level, house, line, act);
      if (broken) return { broken, taken, missed };
    }
    return { taken, missed };
  } finally {
    await house.close();
  }
}

/** The shortest part of the lines that still breaks the same rule; nothing, if not even all of them do. */
async function cutDown<H extends House>(level: Level<H>, find: Find, isLate: () => boolean): Promise<Find | undefined> {
  const again = async (lines: readonly string[]): Promise<Find | undefined> => {
    const { broken, taken } = await playAgain(level, lines);
    return broken?.rule === find.rule ? { ...broken, lines: taken } : undefined;
  };
  let shortest = await again(find.lines);
  let repeats = 0;
  // The last step is where it broke.
  for (let size = find.lines.length - 1; shortest && size >= 1; size = size === 1 ? 0 : Math.ceil(size / 2)) {
    for (let from = shortest.lines.length - 1 - size; from >= 0 && repeats < MOST_REPEATS && !isLate(); from -= size) {
      repeats += 1;
      const shorter: Find | undefined = await again(shortest.lines.toSpliced(from, size));
      if (shorter) shortest = shorter;
      from = Math.min(from, shortest.lines.length - 1);
    }
  }
  return shortest;
}

/** Plays services until the steps are used up. */
export async function playServices<H extends House>(
  level: Level<H>,
  { seed, steps: most, known = [], isOver = () => false, isLate = () => false, found }: Errand,
): Promise<Report> {
  const random = randomFrom(seed);
  const avoided = [...known];
  const finds: Find[] = [];
  const unrepeated: Find[] = [];
  const done = new Map<string, number>();
  let steps = 0;

  /** Of two, the one that was done less often: what is new or rarely there has its turn soon. */
  function choose(actions: readonly Action[]): Action | undefined {
    const two = [0, 0].map(() => actions[Math.floor(random() * actions.length)]);
    const times = (action?: Action) => done.get(action?.name ?? '') ?? 0;
    return times(two[1]) < times(two[0]) ? two[1] : two[0];
  }

  /** Tells by their names who acts in this service. */
  function cast({ actors }: Beginning): (action: Action) => boolean {
    if (actors) return ({ name }) => actors.includes(name);
    const share = casts[Math.floor(random() * casts.length)] ?? 1;
    const acting = new Map<string, boolean>();
    return ({ name }) => {
      const acts = acting.get(name) ?? random() < share;
      acting.set(name, acts);
      return acts;
    };
  }

  function chooseStep(
    house: H,
    acts: (action: Action) => boolean,
  ): { readonly line: string; readonly act: () => unknown } | undefined {
    const action = choose(house.actions().filter(acts));
    if (!action) return undefined;
    const names = [action.name];
    try {
      const act = action.prepare(pickAtRandom(random, names, level.isVast ? done : undefined));
      return { line: names.join(BETWEEN), act };
    } catch (problem) {
      if (problem instanceof NotThere) return undefined;
      throw problem;
    }
  }

  async function playOne(house: H, beginning: Beginning): Promise<Find | undefined> {
    const lines: string[] = [];
    const acts = cast(beginning);
    const goOn = async (line: string, act: () => unknown): Promise<Find | undefined> => {
      lines.push(line);
      const broken = await take(level, house, line, act);
      return broken && { ...broken, lines };
    };
    for (const line of beginning.lines) {
      steps += 1;
      const act = prepareLine(house, line);
      if (!act) throw new Error(`No service can begin with “${line}”`);
      const find = await goOn(line, act);
      if (find) return find;
    }
    for (let turn = 0; turn < level.length && steps < most && !isOver(); turn += 1) {
      steps += 1;
      const step = chooseStep(house, acts);
      if (!step || avoided.some((sequence) => completes([...lines, step.line], sequence))) continue;
      const names = step.line.split(BETWEEN);
      for (const [place] of names.entries()) {
        const begun = names.slice(0, place + 1).join(BETWEEN);
        done.set(begun, (done.get(begun) ?? 0) + 1);
      }
      const find = await goOn(step.line, step.act);
      if (find) return find;
    }
    return undefined;
  }

  const { beginnings = [{ lines: [] }] } = level;
  for (let service = 0; steps < most && !isOver(); service += 1) {
    const house = await level.open();
    let find: Find | undefined;
    try {
      find = await playOne(house, beginnings[service % beginnings.length] ?? { lines: [] });
    } finally {
      await house.close();
    }
    if (!find) continue;
    const shortest = await cutDown(level, find, isLate);
    if (shortest) {
      finds.push(shortest);
      found?.(shortest);
      avoided.push(shortest.lines);
    } else {
      unrepeated.push(find);
    }
  }
  return { steps, finds, unrepeated };
}

export const tellFind = ({ rule, complaint, lines }: Find): string =>
  [rule, ...lines.map((line) => `  ${line}`), `  → ${complaint.split('\n').slice(0, 6).join('\n    ')}`].join('\n');
