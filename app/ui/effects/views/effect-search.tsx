/*
 * Renders a combobox for adding an effect to a strip: a text field, a button that opens and closes
 * the list, a category choice and the options grouped by category. What is shown is worked out on
 * each render from the items, the typed query and the filter, and the highlight is a plain index
 * into that result. Arrow keys move the index in `press`, the mouse moves it from the options, and
 * both ways of choosing end in `choose`. A new query or filter puts the index back to 0, since the
 * old one would point into a different result.
 */
import { ChevronDown } from 'lucide-react';
import { type KeyboardEvent, useEffect, useId, useRef, useState } from 'react';
import { clamp } from '../../../shared/clamp.ts';
import { Button, Choice, Icon, Row, TextField } from '../../kit/index.ts';
import { bringIntoSight } from '../../kit/use-in-sight.ts';
import {
  type EffectLibraryFilter,
  type EffectLibraryItem,
  effectCategoryOrder,
  filterEffectLibrary,
} from '../model/effect-library.ts';
import css from './effect-search.module.css';

type EffectSearchProps<Item> = {
  /** The strip's name. */
  readonly label: string;
  readonly items: readonly Item[];
  readonly effectsOnly: boolean;
  readonly disabled: boolean;
  readonly onChoose: (item: Item) => void;
};

const filters: readonly EffectLibraryFilter[] = ['All', 'VST3 Instruments', ...effectCategoryOrder];

/** A search field that opens on everything that can be added. The focus stays in it, whether keys choose or the mouse. */
export function EffectSearch<Item extends EffectLibraryItem>(props: EffectSearchProps<Item>) {
  const { label, items, effectsOnly, disabled, onChoose } = props;
  const [query, setQuery] = useState('');
  const [filter, setFilter] = useState<EffectLibraryFilter>('All');
  const [isOpen, setOpen] = useState(false);
  const [pointed, point] = useState(0);
  const root = useRef<HTMLDivElement>(null);
  const field = useRef<HTMLInputElement>(null);
  const listId = useId();
  const found = filterEffectLibrary(items, query, filter);
  // The result can shrink while `pointed` stays, so the index is capped: with `pointed` at 7 and
  // three items found, the item at 2 is highlighted. With nothing found the index is -1 and
  // `highlighted` is undefined, which the Enter key and `aria-activedescendant` both check for.
  const highlighted = found[Math.min(pointed, found.length - 1)];
  const things = effectsOnly ? 'effects' : 'effects & instruments';
  // The prefix from `useId` keeps the ids of two such fields on one page apart, even when they
  // offer the same items.
  const idOf = (item: Item) => `${listId}-${item.id}`;

  useEffect(() => {
    // Inside means anywhere within the parent element, not just within `root`, so a press on a
    // neighbour in the same parent leaves the list open.
    const around = root.current?.parentElement;
    if (!isOpen || !around) return;
    const closeFromOutside = (press: Event) => setOpen(press.composedPath().includes(around));
    const page = around.ownerDocument;
    // Listening in the capture phase hears the press even if an element further down stops it from
    // bubbling. The removal has to pass the same `true`, or the listener would stay.
    page.addEventListener('pointerdown', closeFromOutside, true);
    return () => page.removeEventListener('pointerdown', closeFromOutside, true);
  }, [isOpen]);

  // The filter is left as it was, so the next search goes on in the same category.
  const choose = (item: Item): void => {
    setOpen(false);
    setQuery('');
    point(0);
    onChoose(item);
  };

  const press = (event: KeyboardEvent): void => {
    const last = found.length - 1;
    const way = { ArrowDown: 1, ArrowUp: -1 }[event.key];
    // An open list moves one step from the capped index and stops at the ends: with five found and
    // the index at 4, ArrowDown stays at 4. A closed list starts at the first item for ArrowDown
    // and at the last for ArrowUp. `Math.max(0, last)` keeps the upper limit from falling below
    // the lower one when nothing is found.
    if (way) point(isOpen ? clamp(Math.min(pointed, last) + way, 0, Math.max(0, last)) : way > 0 ? 0 : last);
    if (way || event.key === 'Enter') {
      // Otherwise the arrows would also move the text cursor, and Enter could submit a form around
      // the field.
      event.preventDefault();
      setOpen(true);
    }
    // `isOpen` is still the value of this render, so Enter on a closed list only opens it. On an
    // open one, `choose` closes the list after the `setOpen(true)` above, and the later call wins.
    if (event.key === 'Enter' && isOpen && highlighted) choose(highlighted);
    if (event.key === 'Escape' && isOpen) {
      event.stopPropagation(); // the field keeps the keys until the second one
      setOpen(false);
    }
  };

  // The item is compared by identity, and just the highlighted one gets the `bringIntoSight` ref,
  // so React calls it whenever the highlight moves to another element. Preventing the default of
  // mouse down is what leaves the focus in the text field during a click.
  const option = (item: Item) => (
    // biome-ignore lint/a11y/useKeyWithClickEvents: the field has the keys
    <div
      key={item.id}
      ref={item === highlighted ? bringIntoSight : undefined}
      id={idOf(item)}
      role="option"
      tabIndex={-1}
      aria-selected={item === highlighted}
      aria-disabled={item.disabled}
      className={css.option}
      onPointerMove={() => point(found.indexOf(item))}
      onMouseDown={(event) => event.preventDefault()}
      onClick={() => item.disabled || choose(item)}
    >
      {item.name} <span>{[item.source, item.vendor].filter(Boolean).join(' · ')}</span>
    </div>
  );

  return (
    <div ref={root} className={isOpen ? css.open : undefined} data-midi-block>
      <Row>
        <TextField
          ref={field}
          grow
          role="combobox"
          aria-label={`Add effect to ${label}`}
          aria-expanded={isOpen}
          aria-controls={listId}
          aria-autocomplete="list"
          aria-activedescendant={isOpen && highlighted ? idOf(highlighted) : undefined}
          placeholder="Add effect or instrument…"
          disabled={disabled}
          value={query}
          onFocus={() => setOpen(true)}
          onClick={() => setOpen(true)}
          onKeyDown={press}
          onChange={({ target }) => {
            setQuery(target.value);
            point(0);
            setOpen(true);
          }}
        />
        <Button
          icon
          aria-label="Show effect library"
          aria-expanded={isOpen}
          disabled={disabled}
          onClick={() => (isOpen ? setOpen(false) : field.current?.focus())}
        >
          <Icon of={ChevronDown} />
        </Button>
      </Row>
      {isOpen && (
        <>
          <Choice
            label="Category"
            aria-label="Effect category"
            of={filters
              .filter((one) => !(effectsOnly && one.endsWith('Instruments')))
              .map((one) => [one, one === 'All' ? `All ${things}` : one] as const)}
            value={filter}
            onValue={(chosen) => {
              setFilter(chosen);
              point(0);
            }}
          />
          <output aria-label="Effects shown" className={css.count}>
            {found.length} {things}
          </output>
          {/* Made anew for another search, and so at its top again. */}
          <div key={`${filter}:${query}`} id={listId} role="listbox" aria-label="Effect library" className={css.list}>
            {[...new Set(found.map(({ category }) => category))].map((category) => (
              // biome-ignore lint/a11y/useSemanticElements: a field set is no part of a list box
              <div key={category} role="group" aria-label={category}>
                <p aria-hidden>{category}</p>
                {found.filter((item) => item.category === category).map(option)}
              </div>
            ))}
            {found.length === 0 && <p>No matching effects.</p>}
          </div>
        </>
      )}
    </div>
  );
}
