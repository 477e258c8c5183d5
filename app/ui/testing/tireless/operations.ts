import type { Operation } from '../../shell/operation.ts';

/** An operation as its file declares it. */
export type Deed = {
  readonly area: string;
  readonly name: string;
  /** What it takes, such as `id: string`. */
  readonly takes: readonly string[];
  readonly run: Operation<readonly unknown[]>;
};

const modules = import.meta.glob<Readonly<Record<string, unknown>>>(
  ['../../*/operations/*.ts', '!../../*/operations/*.test.ts'],
  { eager: true },
);
const sources = import.meta.glob<string>(['../../*/operations/*.ts', '!../../*/operations/*.test.ts'], {
  eager: true,
  query: '?raw',
  import: 'default',
});

/** The types of an operation, with what each takes before its own arguments. */
const kinds: Readonly<Record<string, readonly string[]>> = {
  Operation: [],
  Maker: ['account: Account'],
  onLayer: ['id: string'],
};

const isOperation = (value: unknown): value is Deed['run'] => typeof value === 'function';

/** The parts of `a, b<c, d>, e`, up to the bracket that closes what they stand in. */
function partsFrom(source: string, start: number): readonly string[] {
  const parts = [''];
  let depth = 0;
  for (let at = start; at < source.length; at += 1) {
    const letter = source.charAt(at);
    if ('<[({'.includes(letter)) depth += 1;
    if ('>])}'.includes(letter) && source[at - 1] !== '=') depth -= 1;
    if (depth < 0) break;
    if (letter === ',' && depth === 0) parts.push('');
    else parts.push(parts.pop() + letter);
  }
  return parts.map((part) => part.replace(/\s+/g, ' ').trim()).filter(Boolean);
}

function deedsIn(path: string, source: string): readonly Deed[] {
  const area = /([^/]+)\/operations/.exec(path)?.[1] ?? '';
  return [...source.matchAll(/^export const (\w+)(?:: | = )(\w+)(?:(<)\s*(\[)?)?/gm)].flatMap((match) => {
    const [text, name = '', kind = '', hasTypes, isList] = match;
    const run = modules[path]?.[name];
    const given = kinds[kind];
    if (!given || !isOperation(run)) return [];
    const own = hasTypes ? partsFrom(source, match.index + text.length) : [];
    return { area, name, run, takes: [...given, ...(isList ? own : own.map((part) => `...${part}`))] };
  });
}

/** All operations of the house. */
export const deeds: readonly Deed[] = Object.entries(sources).flatMap(([path, source]) => deedsIn(path, source));
