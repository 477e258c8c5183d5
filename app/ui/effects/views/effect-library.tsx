/*
 * Shows what a strip's chain holds and offers what can be added to it. The list joins three sorts
 * of entry: the channel's own processors, built-in inserts and VST3 plug-ins, known by key, id and
 * place. Choosing a row reports that name through onEdit, and the parent hands it back as
 * `edited`. Built-in inserts are changed in the rack at once, while adding from the library and
 * moving, reloading or removing a plug-in go through `attempt`, which ties them to the status
 * line.
 */
import { type ReactNode, useEffect } from 'react';
import type { Vst3Insert } from '../../../shared/vst3-chains.ts';
import { CheckBox, List, ListRow, Notice, StatusLine } from '../../kit/index.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { useStatus } from '../../shell/views/use-status.ts';
import type { BuiltinRack } from '../engine/builtin-rack.ts';
import type { Vst3Rack } from '../engine/vst3-rack.ts';
import type { BuiltinInsert } from '../model/builtin-insert.ts';
import { effectCatalog } from '../model/effect-catalog.ts';
import { type CoreProcessor, coreProcessors, isCoreProcessor } from '../model/processors.ts';
import { offersFor } from './effect-offers.ts';
import { EffectRow } from './effect-row.tsx';
import { EffectSearch } from './effect-search.tsx';
import { tintOf } from './tint.ts';
import css from './track-effects.module.css';
import { useChain, usePlugins } from './use-rack.ts';

/** What the editor shows: a processor by its key, an insert by its id, or a plug-in by its place. */
export type Edited = string | number | undefined;

export type EffectLibraryProps = {
  readonly rack: BuiltinRack;
  readonly plugins: Vst3Rack;
  readonly stripId: string;
  readonly label: string;
  /** A channel's own processors: which are on, and how one is switched. */
  readonly core?: {
    /**
     * The keys decide which processors get a row, and the values only whether their box is ticked.
     */
    readonly enabled: Readonly<Record<CoreProcessor, boolean>>;
    readonly onEnable: (key: CoreProcessor, enabled: boolean) => void;
  };
  /** Of a track that can play an instrument: the one that it has, and how it gets another. */
  readonly instruments?: {
    /**
     * Without a name no instrument row is shown.
     */
    readonly name: string | undefined;
    readonly onOpen: () => void;
    /**
     * The offers fill in one of the two: `instrument` is an id from the instrument catalogue,
     * `plugin` a VST3 instrument.
     */
    readonly onChoose: (choice: { name: string; instrument?: string; plugin?: Vst3Insert }) => Promise<void>;
  };
  /** Stands above the chain. */
  readonly presets?: ReactNode;
  /**
   * Leaves instruments out of the library, both built-in ones and plug-ins.
   */
  readonly effectsOnly?: boolean;
  /** It carries only what others send it: an effect begins without the dry sound. */
  readonly isReturn?: boolean;
  readonly edited: Edited;
  /**
   * Called with undefined to close the editor.
   */
  readonly onEdit: (edited: Edited) => void;
};

/** A strip's chain, and the library from which it grows. */
export function EffectLibrary(props: EffectLibraryProps) {
  const { rack, plugins, stripId, label, core, instruments, presets, effectsOnly = false, edited, onEdit } = props;
  const chain = useChain(rack, stripId);
  const { list, trouble } = usePlugins(plugins, stripId);
  const offers = offersFor(props, useSignal(plugins.library.catalog));
  const status = useStatus();
  const { isBusy, tone } = useSignal(status);
  // Takes plain and asynchronous work alike. Because the work runs inside an async function, a
  // refusal thrown at once arrives as a rejected promise, just like a plug-in that fails to load
  // later. Rows and search take their disabled state from this same status.
  const attempt = (work: () => unknown) =>
    status.attempt(async (say) => {
      say('Loading…');
      await work();
    }, 'The effect could not be changed');
  // Without `core` this is empty. It holds processors that are switched off too, so a channel that
  // has any never shows "No effects added."
  const own = Object.keys(core?.enabled ?? {}).filter(isCoreProcessor);
  // `void` drops the result, since React would take a returned value for a clean-up function.
  useEffect(() => void plugins.library.initializeCatalog(), [plugins]);

  return (
    <section aria-label={`${label} effect chain`} className={css.library}>
      {presets}
      <div className={css.rows}>
        <List aria-label="Added effects">
          {instruments?.name && (
            <ListRow
              title={instruments.name}
              oneLine
              check={
                <span role="img" aria-label="Instrument source">
                  ♫
                </span>
              }
              onClick={instruments.onOpen}
            />
          )}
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
            <InsertRow key={insert.id} {...props} insert={insert} isFirst={index === 0} busy={isBusy} />
          ))}
          {[...list.entries()].map(([index, { name, bypass = false }]) => (
            <EffectRow
              key={index}
              {...{ name, label, bypass }}
              busy={isBusy}
              detail="VST3"
              color={trouble ? 'var(--warn)' : bypass ? undefined : 'var(--accent)'}
              selected={edited === index}
              isFirst={index === 0}
              onEdit={() => onEdit(index)}
              onBypass={(wanted) => plugins.bypass(stripId, index, wanted)}
              onMoveUp={() => attempt(() => plugins.moveUp(stripId, index).then(() => onEdit(index - 1)))}
              onReload={() => attempt(() => plugins.reload(stripId))}
              onRemove={() => {
                // Closes the editor first, because a plug-in is known only by its place: with A, B
                // and C in the list, removing B at 1 puts C there, and an editor left open on 1
                // would then show C. Moving up, by contrast, follows the plug-in to index - 1 once
                // the move is done.
                onEdit(undefined);
                void attempt(() => plugins.remove(stripId, index));
              }}
            />
          ))}
        </List>
        {own.length + chain.length + list.length === 0 && <p className={css.nothing}>No effects added.</p>}
      </div>
      <EffectSearch {...{ label, effectsOnly }} items={offers} disabled={isBusy} onChoose={({ add }) => attempt(add)} />
      <StatusLine of={status} />
      {tone !== 'failure' && trouble && typeof edited !== 'number' && <Notice tone="warn">{trouble}</Notice>}
    </section>
  );
}

type InsertRowProps = EffectLibraryProps & {
  readonly insert: BuiltinInsert;
  readonly isFirst: boolean;
  readonly busy: boolean;
};

function InsertRow({
  rack,
  stripId,
  label,
  edited,
  onEdit,
  insert: { id, kind, bypass },
  isFirst,
  busy,
}: InsertRowProps) {
  // A menu or a question may stand a while: each reads the chain when it acts.
  const moveUp = (): void => {
    const chain = rack.chainOf(stripId);
    const index = chain.findIndex((insert) => insert.id === id);
    // Index 0 is already first, and -1 means that the insert has gone meanwhile; both leave the
    // chain alone. Otherwise the pair is swapped in a new array: in [a, b, c] with index 2, the
    // two places from 1 on become c, b, giving [a, c, b]. `slice` makes a copy, so `reverse`
    // doesn't disturb the rack's own chain.
    if (index > 0)
      rack.configure(stripId, chain.toSpliced(index - 1, 2, ...chain.slice(index - 1, index + 1).reverse()));
  };
  const remove = (): void => {
    const others = rack.chainOf(stripId).filter((insert) => insert.id !== id);
    // If the insert has already gone, the filter drops nothing and the chain keeps its members.
    // The editor is closed afterwards whatever it was showing.
    rack.configure(stripId, others);
    onEdit(undefined);
  };
  return (
    <EffectRow
      {...{ label, bypass, isFirst, busy }}
      name={effectCatalog[kind].name}
      color={tintOf(kind, bypass)}
      selected={edited === id}
      onEdit={() => onEdit(id)}
      onBypass={(wanted) => rack.change(stripId, id, (insert) => ({ ...insert, bypass: wanted }))}
      onMoveUp={moveUp}
      onRemove={remove}
    />
  );
}
