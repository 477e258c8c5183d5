import type { ReactNode } from 'react';
import css from './field.module.css';
import { controlClass, FieldBox, type FieldProps } from './field.tsx';

/** `undefined`, `null` and `''` say "none": a list has one of them at most. */
type Value = string | number | boolean | null | undefined;

type Pair<T> = readonly [value: T, words: string, more?: { readonly disabled?: boolean; readonly title?: string }];

/** A value that is its own words stands alone. */
type Entry<T> = T | Pair<T>;

type Group<T> = { readonly group: string; readonly of: readonly Entry<T>[] };

type Row<T> = Entry<T> | Group<T>;

/** A table from values to their words, or a list, which may have groups. */
export type Entries<T> = Readonly<Record<T & string, string>> | readonly Row<T>[];

type ListProps<T> = Omit<FieldProps<'select'>, 'value' | 'defaultValue' | 'onChange' | 'children' | 'multiple'> & {
  readonly size?: 'small' | 'large';
  readonly of: Entries<T>;
  readonly onValue: (value: T) => void;
};

type ChoiceProps<T> = ListProps<T> & {
  readonly value: T;
  /** Stands for a value that the list lacks: an unplugged device, a deleted scene. Without it the value stands itself. */
  readonly missing?: string;
};

/** One of a list. */
export function Choice<T extends Value>({ value, missing, ...list }: ChoiceProps<T>) {
  const key = keyOf(value);
  const listed = rowsOf(list.of)
    .flatMap(entriesOf)
    .find(([one]) => keyOf(one) === key);
  const words = listed ? listed[1] : (missing ?? key);
  return (
    // The words may be too long for their place. On what is disabled, a hover text says why.
    <NativeList title={list.disabled ? undefined : words} {...list} value={key}>
      {/* Without it the browser would show another entry as the chosen one. */}
      {!listed && (
        <option value={key} disabled>
          {words}
        </option>
      )}
    </NativeList>
  );
}

type ActionListProps<T> = ListProps<T> & {
  /** What always stands there: "Recall template…" */
  readonly prompt: string;
};

/** A list of things to do. It never shows one as chosen, so that the same can be done again. */
export function ActionList<T extends Value>({ prompt, ...list }: ActionListProps<T>) {
  return (
    <NativeList {...list} value="">
      {/* It does nothing, but can be chosen: a knob that was taught to the list rests there. */}
      <option value="">{prompt}</option>
    </NativeList>
  );
}

type NativeListProps<T> = ListProps<T> & { readonly value: string; readonly children: ReactNode };

/** MIDI learn, control menus and undo find a native list by its kind, and its entries by their values. */
function NativeList<T extends Value>(props: NativeListProps<T>) {
  const { label, grow, style, size, of, value, onValue, children, ...rest } = props;
  const rows = rowsOf(of);
  const choose = (key: string) => {
    const entry = rows.flatMap(entriesOf).find(([one]) => keyOf(one) === key);
    if (entry) onValue(entry[0]);
  };
  return (
    <FieldBox label={label} grow={grow} style={style}>
      <select
        {...rest}
        className={controlClass(size, css.select)}
        value={value}
        onChange={({ target }) => choose(target.value)}
      >
        {children}
        {rows.map((row) =>
          isGroup(row) ? (
            <optgroup key={`group ${row.group}`} label={row.group}>
              {entriesOf(row).map(drawn)}
            </optgroup>
          ) : (
            entriesOf(row).map(drawn)
          ),
        )}
      </select>
    </FieldBox>
  );
}

const keyOf = (value: Value): string => String(value ?? '');

const isPair = <T extends Value>(entry: Entry<T>): entry is Pair<T> => Array.isArray(entry);

const isGroup = <T extends Value>(row: Row<T>): row is Group<T> =>
  typeof row === 'object' && row !== null && 'group' in row;

const pairOf = <T extends Value>(entry: Entry<T>): Pair<T> => (isPair(entry) ? entry : [entry, keyOf(entry)]);

const entriesOf = <T extends Value>(row: Row<T>): readonly Pair<T>[] =>
  isGroup(row) ? row.of.map(pairOf) : [pairOf(row)];

const isIn =
  <T,>(table: Readonly<Record<T & string, string>>) =>
  (key: string): key is T & string =>
    Object.hasOwn(table, key);

const isList = <T,>(of: Entries<T>): of is readonly Row<T>[] => Array.isArray(of);

const rowsOf = <T extends Value>(of: Entries<T>): readonly Row<T>[] =>
  isList(of)
    ? of
    : Object.keys(of)
        .filter(isIn(of))
        .map((key) => [key, of[key]]);

const drawn = <T extends Value>([value, words, more]: Pair<T>) => (
  <option key={keyOf(value)} value={keyOf(value)} {...more}>
    {words}
  </option>
);
