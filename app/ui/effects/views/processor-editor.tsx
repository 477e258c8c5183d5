/*
 * Draws the front panel of the selected processor, which is either an insert in the strip's chain
 * or one of the channel's own. Both kinds share `FrontPanel` for the frame, the meters and the
 * rack's message. An insert also gets power, undo, starting points and A/B, and its parameter
 * controls send partial values through the `set` of `useInsertEditing`. The `sketch` in the effect
 * catalog decides which controls stand inside: a named panel, or a curve above the plain
 * parameters.
 */
import { Power, Redo2, Undo2 } from 'lucide-react';
import { type ComponentProps, type CSSProperties, type ReactNode, useMemo } from 'react';
import { ActionList, Button, Icon, Row, StatusLine } from '../../kit/index.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import type { BuiltinRack } from '../engine/builtin-rack.ts';
import { type BuiltinInsert, type EffectValues, effectValues } from '../model/builtin-insert.ts';
import { effectCatalog, parametersOf } from '../model/effect-catalog.ts';
import type { EffectPanel } from '../model/effect-definition.ts';
import { bandValues, eqBands } from '../model/eq-bands.ts';
import { effectFamily, isCoreProcessor, type ProcessorKind, shortName } from '../model/processors.ts';
import { startingPoints } from '../model/starting-points.ts';
import { EffectCurve } from './effect-curve.tsx';
import { EqEditor } from './eq-editor.tsx';
import { InsertMeters } from './insert-meters.tsx';
import { ParameterControl } from './parameter-control.tsx';
import css from './processor-editor.module.css';
import { NoiseControls, TuningMonitor } from './restoration-panel.tsx';
import { SteppedField } from './stepped-field.tsx';
import { tintOf } from './tint.ts';
import { useInsertEditing } from './use-insert-editing.ts';
import { useChain } from './use-rack.ts';

/** `instance`: an insert's id, or the key of one of the channel's own processors. `label`: the strip's name. */
export type ProcessorSelection = { readonly id: string; readonly instance: string; readonly label: string };

type EditorProps = {
  readonly rack: BuiltinRack;
  readonly selection: ProcessorSelection;
  /** dB: the most that the strip's own processors turn down. */
  readonly coreReduction?: () => number;
};

type Extras = {
  /** The dry voice reaches the master on its own way. */
  readonly isReturn?: boolean;
  readonly children?: ReactNode;
};

/** The front panel of one processor. Its children are the controls of a channel's own. */
export function ProcessorEditor({ children, isReturn, ...editor }: EditorProps & Extras) {
  const { id, instance } = editor.selection;
  // The chain is searched first, and only an instance that is not found there is tried as one of
  // the channel's own processors.
  const insert = useChain(editor.rack, id).find((one) => one.id === instance);
  // The key makes React build a new editor for another strip or insert, so no local state is
  // carried over between them.
  if (insert) return <InsertEditor key={`${id}:${instance}`} {...editor} {...{ insert, isReturn }} />;
  // An instance that is neither, such as an insert that has just been removed, gives false here,
  // and React draws nothing.
  return (
    isCoreProcessor(instance) && (
      <FrontPanel key={`${id}:${instance}`} {...editor} kind={instance}>
        {children}
      </FrontPanel>
    )
  );
}

/**
 * Takes the attributes of an `article` as well, which is how an insert's gestures reach the
 * element. `className` is left out because the panel sets its own.
 */
type FrontPanelProps = EditorProps &
  Omit<ComponentProps<'article'>, 'className'> & {
    readonly kind: ProcessorKind;
    readonly bypass?: boolean;
    readonly power?: ReactNode;
    readonly tools?: ReactNode;
  };

/**
 * `rest` is spread first, so the panel's own label, class, style and MIDI scope win over
 * attributes of the same name. The cast is needed because `CSSProperties` does not know the custom
 * property `--tint`.
 */
function FrontPanel({
  rack,
  selection,
  coreReduction,
  kind,
  bypass,
  power,
  tools,
  children,
  ...rest
}: FrontPanelProps) {
  // The message belongs to the rack and not to one insert, so any open panel of that rack shows
  // it.
  const message = useSignal(rack.message);
  const family = effectFamily(kind);
  return (
    <article
      {...rest}
      aria-label={shortName(kind)}
      className={css.editor}
      style={{ '--tint': tintOf(kind, bypass) } as CSSProperties}
      data-midi-scope={`audio-effect:${selection.id}:${selection.instance}`}
    >
      <header className={css.header}>
        <span className={css.badge} aria-hidden>
          C
        </span>
        <p className={css.maker}>
          <strong>CORVELLAN</strong>
          STUDIO PROCESSORS
        </p>
        <span className={css.route}>{selection.label}</span>
        {power}
      </header>
      <div className={css.title}>
        <hgroup>
          <p>{family.toUpperCase()} / BUILT-IN</p>
          <h3>{shortName(kind)}</h3>
        </hgroup>
        {tools}
      </div>
      <InsertMeters {...{ rack, coreReduction }} stripId={selection.id} />
      {message && <StatusLine tone="failure">{message}</StatusLine>}
      {children}
      <footer className={css.footer}>
        <span>QX / {family.toUpperCase()}</span>
        <span>BUILT-IN AUDIO PROCESSOR</span>
      </footer>
    </article>
  );
}

type InsertEditorProps = EditorProps & Pick<Extras, 'isReturn'> & { readonly insert: BuiltinInsert };

function InsertEditor({ rack, selection, coreReduction, insert, isReturn }: InsertEditorProps) {
  const { kind, bypass } = insert;
  const { history, set, step, switchSides, gestures } = useInsertEditing(rack, selection.id, insert.id);
  // Keeps the same object while the insert is the same, which `StudioEq` relies on to avoid
  // working out its bands on every render.
  const values = useMemo(() => effectValues(insert), [insert]);
  const points = useMemo(() => startingPoints(kind), [kind]);
  // On a return the dry voice has its own way to the master, so a starting point must not touch
  // the mix there: { mix: 0.3, time: 0.5 } sets only `time`. Kinds that the catalog marks
  // `isLaidOver` take the whole point, mix included, as does any insert that is not on a return.
  const begin = (name: string) => {
    const { mix: _, ...others }: EffectValues = points[name] ?? {};
    set(isReturn && !effectCatalog[kind].isLaidOver ? others : points[name]);
  };
  // Goes straight to the rack and not through `set`, as bypass is a field of the insert and not
  // one of its values. The new state is worked out from `now`, so it does not depend on what this
  // render saw.
  const flip = () => rack.change(selection.id, insert.id, (now) => ({ ...now, bypass: !now.bypass }));

  // The MIDI id is made of the strip's and the insert's ids, not of a position, so it stays the
  // same when the chain is put in another order.
  const power = (
    <Button
      pressed={!bypass}
      data-midi-learn
      data-midi-id={`audio-effect:${selection.id}:${insert.id}:power`}
      style={{ width: 96 }}
      onClick={flip}
    >
      <Icon of={Power} />
      {bypass ? 'BYPASS' : 'ACTIVE'}
    </Button>
  );
  // Reset is the starting point named "Default" and runs through `begin`, so it too leaves the mix
  // of a return alone.
  const tools = (
    <Row wrap>
      <Button tone="quiet" disabled={history.undo.length === 0} onClick={() => step('undo')}>
        <Icon of={Undo2} />
        Undo
      </Button>
      <Button tone="quiet" disabled={history.redo.length === 0} onClick={() => step('redo')}>
        <Icon of={Redo2} />
        Redo
      </Button>
      <ActionList aria-label="Starting points" prompt="Starting points…" of={Object.keys(points)} onValue={begin} />
      <Button title="Compare two settings" pressed={history.side === 'B'} onClick={switchSides}>
        A/B: {history.side}
      </Button>
      <Button onClick={() => begin('Default')}>Reset</Button>
    </Row>
  );
  const { sketch } = effectCatalog[kind];
  // Both sources are components defined once at module level, so the type stays the same between
  // renders. A function written inline here would make React rebuild the controls each time.
  const Controls = typeof sketch === 'string' ? panels[sketch] : SketchedParameters;

  return (
    <FrontPanel {...{ rack, selection, coreReduction, kind, bypass, power, tools }} {...gestures}>
      <Controls {...{ rack, insert, values, set }} stripId={selection.id} />
    </FrontPanel>
  );
}

type ControlsProps = {
  readonly rack: BuiltinRack;
  readonly stripId: string;
  readonly insert: BuiltinInsert;
  readonly values: EffectValues;
  /**
   * Takes only the values that changed, as in `set({ [key]: value })`, not the complete set.
   */
  readonly set: (changed: EffectValues) => void;
};

/**
 * The `Record` makes the compiler demand an entry for each `EffectPanel`. `StudioEq` can be named
 * above its definition because function declarations are hoisted.
 */
const panels: Readonly<Record<EffectPanel, (props: ControlsProps) => ReactNode>> = {
  bands: StudioEq,
  tuning: (props) => (
    <>
      <TuningMonitor {...props} />
      <Parameters {...props} />
    </>
  ),
  noise: (props) => (
    <>
      <NoiseControls {...props} />
      <Parameters {...props} />
    </>
  ),
};

function SketchedParameters(props: ControlsProps) {
  const { insert, values } = props;
  // Read again here because the choice made in `InsertEditor` does not narrow the type; the curve
  // accepts only a sketch that is not a panel's name.
  const { sketch } = effectCatalog[insert.kind];
  return (
    <>
      {typeof sketch !== 'string' && <EffectCurve {...{ sketch, values }} bypass={insert.bypass} />}
      <Parameters {...props} />
    </>
  );
}

/**
 * A value that is missing falls back to the parameter's own default. `??` lets a stored 0 stand,
 * where `||` would replace it.
 */
function Parameters({ insert: { kind }, values, set }: ControlsProps) {
  return (
    <div className={css.parameters}>
      {Object.entries(parametersOf(kind)).map(([key, parameter]) => (
        <ParameterControl
          key={key}
          effectName={effectCatalog[kind].name}
          parameter={parameter}
          value={values[key] ?? parameter.value}
          onChange={(value) => set({ [key]: value })}
        />
      ))}
    </div>
  );
}

/**
 * The bands are not stored as a list: `eqBands` reads them out of the insert's values, and
 * `bandValues` turns an edited list back into values for `set`. The two have to stay in step, or
 * an edit would come back changed.
 */
function StudioEq({ insert, values, set }: ControlsProps) {
  const bands = useMemo(() => eqBands(values), [values]);
  // Builds the field for one trim, from -24 to 24 dB in steps of 0.1. A trim that was never stored
  // shows as 0.
  const trim = (key: 'input' | 'output', label: string) => (
    <div className={css.trim}>
      {label}
      <SteppedField
        {...{ name: `EQ ${key} trim`, min: -24, max: 24, step: 0.1 }}
        value={values[key] ?? 0}
        onChange={(value) => set({ [key]: value })}
      />
      dB
    </div>
  );
  return (
    <>
      <Row gap={24}>
        {trim('input', 'Input trim')}
        {trim('output', 'Output trim')}
      </Row>
      <EqEditor bands={bands} bypass={insert.bypass} onChange={(changed) => set(bandValues(changed))} />
    </>
  );
}
