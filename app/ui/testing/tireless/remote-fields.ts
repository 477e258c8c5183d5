import { asRecord } from '../../../shared/record.ts';
import type { Pick } from './operator.ts';
import { said } from './values.ts';

type Takes = { readonly id?: string; readonly value?: string; readonly expected?: string };
type Fields = { readonly [Name in keyof Takes]: unknown };
type Fill = (words: readonly string[], view: Readonly<Record<string, unknown>>, pick: Pick, id: unknown) => unknown;

const entries = (view: Readonly<Record<string, unknown>>, catalog: string) => {
  const list = view[catalog];
  return Array.isArray(list) ? list.map(asRecord) : [];
};
const among = (pick: Pick, ...values: readonly unknown[]) => pick(values, said);

/** How to fill a field in, by what the vocabulary tells agents of it. */
const ways: readonly (readonly [RegExp, Fill])[] = [
  [
    /^the id of an entry of (\w+)(?:, without its "(.+)")?$/,
    ([, catalog = '', prefix = ''], view, pick) => {
      const ids = entries(view, catalog).flatMap(({ id }) =>
        typeof id === 'string' && id.startsWith(prefix) ? id.slice(prefix.length) : [],
      );
      return pick(ids, (_, place) => `${catalog} ${place + 1}`);
    },
  ],
  [/^the same as id$/, (_, _view, _pick, id) => id],
  [/^the view's (\w+)$/, ([, name = ''], view) => view[name]],
  [
    /^the index of an entry of (\w+)$/,
    ([, catalog = ''], view, pick) => pick(entries(view, catalog).map((_, at) => at)),
  ],
  [/^the quiz's index, as text$/, () => '0'],
  [/^true or false$/, (_, _view, pick) => among(pick, true, false)],
  [
    /^a (?:whole )?number from (\S+) to (\S+)$/,
    ([, least, most], _view, pick) =>
      among(pick, Number(least), Number(most) > 1000 ? Number(least) + 1 : Number(most)),
  ],
  [/^words|^a reference|^the text/, (_, _view, pick) => among(pick, 'John 3:16', 'grace')],
  [
    /^("[^"]*"|-?\d+)( or ("[^"]*"|-?\d+))*$/,
    ([text = ''], _view, pick) => among(pick, ...text.split(' or ').map((choice) => JSON.parse(choice))),
  ],
];

function fill(takes: string | undefined, view: object, pick: Pick, id?: unknown): unknown {
  if (takes === undefined) return undefined;
  for (const [pattern, way] of ways) {
    const words = pattern.exec(takes);
    if (words) return way(words, asRecord(view), pick, id);
  }
  throw new Error(`Nobody knows how to fill in ${takes}`);
}

/** The fields of a command, as a phone or an agent makes them from what it sees. */
export function fieldsFor(takes: Takes, view: object = {}, pick: Pick): Fields {
  const id = fill(takes.id, view, pick);
  return { id, value: fill(takes.value, view, pick), expected: fill(takes.expected, view, pick, id) };
}
