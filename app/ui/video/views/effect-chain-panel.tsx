/*
 * Lists the effects of the chain as cards and offers a searchable library to add more. The chain
 * belongs to the holder, and each edit here hands over a new `MasterEffects` with a new list; only
 * the search text and the chosen category are local. Cards report changes by their index, while
 * React tells them apart by `id`, so a card keeps its state when it is moved. Adding an effect
 * appends it and lifts the bypass in the same change, so the new effect isn't held back by it.
 */
import { useState } from 'react';
import { swapped } from '../../../shared/swapped.ts';
import {
  Button,
  CheckBox,
  Choice,
  Column,
  Notice,
  Row,
  TextField,
  Tile,
  withDeleteConfirmation,
} from '../../kit/index.ts';
import type { MasterEffects } from '../../program/model/effects.ts';
import { randomUuid } from '../../shell/engine/moment.ts';
import { hasCanvasFilters } from '../engine/svg-filter.ts';
import { masterEffectCatalog, masterEffectCategories, newMasterEffect } from '../model/effect-catalog.ts';
import { MOST_ITEMS } from '../model/master-effects.ts';
import css from './editors.module.css';
import { EffectCard } from './effect-card.tsx';

type ChainProps = { readonly value: MasterEffects; readonly onChange: (effects: MasterEffects) => void };

/**
 * Stands beside the real categories in the choice, so it must differ from all of their names.
 */
const ALL = 'All';

/** The chain of master effects, and under it the library to add from. */
export function EffectChainPanel({ value, onChange }: ChainProps) {
  const [search, setSearch] = useState('');
  // Filters the library alone; the chain above shows its effects whatever is chosen here.
  const [shelf, setShelf] = useState(ALL);
  const { bypass, items } = value;
  // Carries `bypass` and the other fields of the value over unchanged. Callers pass a fresh array,
  // made with `with`, `toSpliced` or `swapped`, and leave the drawn one untouched.
  const setItems = (next: MasterEffects['items']): void => onChange({ ...value, items: next });
  // Disables every tile of the library at the limit. The comparison also covers a chain that
  // arrives longer than allowed: it is shown in full and can be shortened, but not extended.
  const isFull = items.length >= MOST_ITEMS;
  // With `ALL` chosen the first test passes for each entry, otherwise just for the matching
  // category. The search ignores case and matches anywhere in the label, so "IGN" finds Vignette;
  // with no text typed it lets everything through.
  const found = masterEffectCatalog.filter(
    ({ label, category }) => [ALL, category].includes(shelf) && label.toLowerCase().includes(search.toLowerCase()),
  );
  return (
    <Column gap={10}>
      {!hasCanvasFilters() && (
        <Notice tone="warn">
          To include master effects in streaming and recording, use Corvellan Desktop or a browser with canvas filters.
        </Notice>
      )}
      <Row>
        <CheckBox grow label="Bypass all" checked={bypass} onChange={() => onChange({ ...value, bypass: !bypass })} />
        <Button
          disabled={items.length === 0}
          onClick={withDeleteConfirmation(() => setItems([]), 'Clear master effects')}
        >
          Clear
        </Button>
      </Row>
      {items.length === 0 && <p className={css.status}>No master effects</p>}
      {items.map((item, index) => (
        <EffectCard
          key={item.id}
          item={item}
          onChange={(changed) => setItems(items.with(index, changed))}
          onMoveUp={index > 0 ? () => setItems(swapped(items, index, -1)) : undefined}
          onRemove={() => setItems(items.toSpliced(index, 1))}
        />
      ))}
      <Row>
        <TextField
          grow
          type="search"
          aria-label="Search master effects"
          placeholder="Search effects…"
          value={search}
          onChange={({ target }) => setSearch(target.value)}
        />
        <Choice
          aria-label="Master effect category"
          of={[ALL, ...masterEffectCategories]}
          value={shelf}
          onValue={setShelf}
        />
      </Row>
      {isFull && <p className={css.status}>Six effects per chain. Bypass or remove an effect to make room.</p>}
      <div className={css.library}>
        {found.map(({ kind, label, category }) => (
          <Tile
            key={kind}
            title={`+ ${label}`}
            detail={category}
            disabled={isFull}
            onClick={() =>
              onChange({ ...value, bypass: false, items: [...items, newMasterEffect(kind, randomUuid())] })
            }
          />
        ))}
      </div>
    </Column>
  );
}
