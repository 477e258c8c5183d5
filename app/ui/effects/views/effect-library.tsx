import { ArrowUp, Trash2 } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import { refuseUnless } from '../../../shared/refusal.ts';
import { Button, CheckBox, Icon, List, ListRow, Notice, withDeleteConfirmation } from '../../kit/index.ts';
import { randomUuid } from '../../shell/engine/moment.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import { useContextMenu } from '../../shell/views/use-context-menu.ts';
import type { BuiltinRack } from '../engine/builtin-rack.ts';
import { type BuiltinInsert, MOST_INSERTS, newBuiltinInsert } from '../model/builtin-insert.ts';
import { type EffectKind, effectCatalog, isEffectKind } from '../model/effect-catalog.ts';
import { categorizePlugin, type EffectLibraryItem } from '../model/effect-library.ts';
import { type CoreProcessor, coreProcessors, isCoreProcessor } from '../model/processors.ts';
import { EffectSearch } from './effect-search.tsx';
import { tintOf } from './tint.ts';
import css from './track-effects.module.css';
import { useChain } from './use-rack.ts';

export type EffectLibraryProps = {
  readonly rack: BuiltinRack;
  readonly stripId: string;
  readonly label: string;
  /** A channel's own processors: which are on, and how one is switched. */
  readonly core?: {
    readonly enabled: Readonly<Record<CoreProcessor, boolean>>;
    readonly onEnable: (key: CoreProcessor, enabled: boolean) => void;
  };
  /** Stands above the chain. */
  readonly presets?: ReactNode;
  readonly effectsOnly?: boolean;
  /** The key or id of what the editor shows. */
  readonly edited: string | undefined;
  readonly onEdit: (instance: string | undefined) => void;
};

/** Something of the library, and what choosing it does. It refuses with its sentence. */
type Offer = EffectLibraryItem & { readonly add: () => void };

/** A strip's chain, and the library from which it grows. */
export function EffectLibrary(props: EffectLibraryProps) {
  const { rack, stripId, label, core, presets, effectsOnly = false, edited, onEdit } = props;
  const chain = useChain(rack, stripId);
  const [problem, setProblem] = useState('');
  const own = Object.keys(core?.enabled ?? {}).filter(isCoreProcessor);

  const coreOffer = (key: CoreProcessor): Offer => ({
    ...coreProcessors[key],
    id: `core:${key}`,
    source: 'Corvellan',
    add() {
      core?.onEnable(key, true);
      onEdit(key);
    },
  });
  const builtinOffer = (kind: EffectKind): Offer => ({
    id: `builtin:${kind}`,
    name: effectCatalog[kind].name,
    category: categorizePlugin(effectCatalog[kind].name),
    source: 'Corvellan',
    add() {
      refuseUnless(chain.length < MOST_INSERTS, 'This track already has 16 additional Corvellan effects');
      const insert = newBuiltinInsert(kind, randomUuid);
      rack.configure(stripId, [...chain, insert]);
      onEdit(insert.id);
    },
  });
  const offers = [...own.map(coreOffer), ...Object.keys(effectCatalog).filter(isEffectKind).map(builtinOffer)];

  const addEffectFromLibrary = (offer: Offer): void => {
    try {
      offer.add();
      setProblem('');
    } catch (refusal) {
      setProblem(sentenceOf(refusal, 'The effect could not be added'));
    }
  };

  return (
    <section aria-label={`${label} effect chain`} className={css.library}>
      {presets}
      <div className={css.rows}>
        <List aria-label="Added effects">
          {own.map((key) => (
            <ListRow
              key={key}
              title={coreProcessors[key].name}
              oneLine
              color={tintOf(key, !core?.enabled[key])}
              selected={edited === key}
              check={
                <CheckBox
                  aria-label={`Enable ${coreProcessors[key].name} on ${label}`}
                  checked={core?.enabled[key]}
                  onChange={({ target }) => core?.onEnable(key, target.checked)}
                />
              }
              onClick={() => onEdit(key)}
            />
          ))}
          {chain.map((insert, index) => (
            <InsertRow key={insert.id} {...props} insert={insert} isFirst={index === 0} />
          ))}
        </List>
        {own.length + chain.length === 0 && <p className={css.nothing}>No effects added.</p>}
      </div>
      <EffectSearch label={label} items={offers} effectsOnly={effectsOnly} onChoose={addEffectFromLibrary} />
      {problem && <Notice tone="error">{problem}</Notice>}
    </section>
  );
}

type InsertRowProps = EffectLibraryProps & { readonly insert: BuiltinInsert; readonly isFirst: boolean };

function InsertRow({ rack, stripId, label, edited, onEdit, insert: { id, kind, bypass }, isFirst }: InsertRowProps) {
  const openMenu = useContextMenu();
  const { name } = effectCatalog[kind];
  // A menu or a question may stand a while: each reads the chain when it acts.
  const moveUp = (): void => {
    const chain = rack.chainOf(stripId);
    const index = chain.findIndex((insert) => insert.id === id);
    if (index > 0)
      rack.configure(stripId, chain.toSpliced(index - 1, 2, ...chain.slice(index - 1, index + 1).reverse()));
  };
  const remove = (): void => {
    const others = rack.chainOf(stripId).filter((insert) => insert.id !== id);
    rack.configure(stripId, others);
    onEdit(undefined);
  };
  const actions = [
    { label: 'Move effect up', disabled: isFirst, onSelect: moveUp },
    { label: 'Remove effect…', danger: true, onSelect: remove },
  ];

  return (
    <ListRow
      title={name}
      oneLine
      color={tintOf(kind, bypass)}
      selected={edited === id}
      check={
        <CheckBox
          aria-label={`Enable ${name} on ${label}`}
          checked={!bypass}
          onChange={({ target }) => rack.change(stripId, id, (insert) => ({ ...insert, bypass: !target.checked }))}
        />
      }
      actions={
        <>
          <Button
            tone="quiet"
            icon
            title="Move effect up"
            aria-label={`Move ${name} up`}
            disabled={isFirst}
            onClick={moveUp}
          >
            <Icon of={ArrowUp} />
          </Button>
          <Button
            tone="quiet"
            icon
            title="Remove effect…"
            aria-label={`Remove ${name}`}
            onClick={withDeleteConfirmation(remove, `Remove ${name}`)}
          >
            <Icon of={Trash2} />
          </Button>
        </>
      }
      onClick={() => onEdit(id)}
      onContextMenu={(click) => openMenu(click, name, actions)}
    />
  );
}
