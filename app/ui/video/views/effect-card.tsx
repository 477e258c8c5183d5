/*
 * Shows one effect of the master chain with its switch, strength, tools and finer parameters. The
 * card keeps no copy of the effect: each edit spreads the `item` it was drawn with and hands a
 * whole new one to `onChange`, so `id` and the untouched fields come through. The catalogue
 * decides by `kind` which controls appear, from speed and tint to the aiming pad and the list of
 * parameter sliders. Moving and removing are left to the holder, which knows the chain.
 */
import { ArrowUp, X } from 'lucide-react';
import { clamp } from '../../../shared/clamp.ts';
import {
  Button,
  CheckBox,
  ColorField,
  Column,
  Disclosure,
  Group,
  Row,
  Slider,
  withDeleteConfirmation,
} from '../../kit/index.ts';
import type { MasterEffectItem } from '../../program/model/effects.ts';
import {
  aimedKinds,
  animatedKinds,
  masterEffectLabel,
  masterEffectParameters,
  masterEffectParamValue,
  tintedKinds,
} from '../model/effect-catalog.ts';
import css from './editors.module.css';
import { dragProps, markAt, pointOn } from './pad.ts';
import { RowTool } from './row-tool.tsx';

type ItemProps = { readonly item: MasterEffectItem; readonly onChange: (item: MasterEffectItem) => void };

type EffectCardProps = ItemProps & {
  /** Absent for the first of the chain. */
  readonly onMoveUp?: () => void;
  /**
   * Passed through `withDeleteConfirmation` in the card, so the holder need not ask again.
   */
  readonly onRemove: () => void;
};

/**
 * Rounds to whole percents for reading only: 0.756 shows as 76%, while the slider keeps 0.756.
 */
const asPercent = (share: number): string => `${Math.round(100 * share)}%`;

/**
 * A missing `onMoveUp` both disables the button and leaves it without a handler, so the card need
 * not know its place in the chain.
 */
export function EffectCard({ item, onChange, onMoveUp, onRemove }: EffectCardProps) {
  const { kind, enabled, amount, speed, color } = item;
  const label = masterEffectLabel(kind);
  return (
    <Group aria-label={label}>
      <Row gap={2}>
        <CheckBox
          grow
          label={label}
          aria-label={`Enable ${label}`}
          checked={enabled}
          onChange={() => onChange({ ...item, enabled: !enabled })}
        />
        <RowTool of={ArrowUp} name={`Move ${kind} up`} disabled={!onMoveUp} onClick={onMoveUp} />
        <RowTool of={X} name={`Remove ${kind}`} onClick={withDeleteConfirmation(onRemove, 'Remove master effect')} />
      </Row>
      <Row gap={12}>
        <Slider
          grow
          label="Strength"
          aria-label={`${label} strength`}
          max={1}
          step={0.01}
          value={amount}
          reading={asPercent(amount)}
          onChange={({ target }) => onChange({ ...item, amount: target.valueAsNumber })}
        />
        {animatedKinds.includes(kind) && (
          <Slider
            grow
            label="Speed"
            aria-label={`${label} speed`}
            max={2}
            step={0.05}
            value={speed}
            reading={`${speed.toFixed(2)}×`}
            onChange={({ target }) => onChange({ ...item, speed: target.valueAsNumber })}
          />
        )}
        {tintedKinds.includes(kind) && (
          <ColorField
            label="Tint"
            value={color}
            onChange={({ target }) => onChange({ ...item, color: target.value })}
          />
        )}
      </Row>
      <Disclosure title="Customize">
        <Parameters item={item} onChange={onChange} />
      </Disclosure>
    </Group>
  );
}

/**
 * Draws its sliders from the catalogue's entry for the kind, so a parameter listed there needs no
 * code here. The reset stores empty `params` instead of writing defaults into them.
 */
function Parameters({ item, onChange }: ItemProps) {
  const { kind } = item;
  // Merges into the existing `params`, so that moving one slider keeps the others. The aiming pad
  // passes x and y together: two calls in a row would both start from the same `item`, and the
  // second would undo the first.
  const set = (part: MasterEffectItem['params']): void => onChange({ ...item, params: { ...item.params, ...part } });
  // Asks the catalogue's lookup and not `item.params` directly, as a key may be absent there, for
  // instance after a reset.
  const value = (key: string): number => masterEffectParamValue(item, key);
  return (
    <Column gap={8}>
      {aimedKinds.includes(kind) && (
        // The sliders under it do the same for the keyboard.
        <div
          role="img"
          aria-label={`${kind} focus position`}
          className={css.focus}
          {...dragProps((event) => {
            // The pad measures y from its top, the parameter from the bottom. A press a quarter of
            // the way down has y 0.25 and is stored as 0.75; the mark is then drawn at 1 - 0.75,
            // under the pointer again.
            const { x, y } = pointOn(event.currentTarget, event);
            // The clamp holds a point beyond the edge of the pad to the range from 0 to 1.
            set({ x: clamp(x, 0, 1), y: clamp(1 - y, 0, 1) });
          })}
        >
          <span className={css.note}>Click or drag to aim</span>
          <span className={css.mark} style={markAt({ x: value('x'), y: 1 - value('y') })} />
        </div>
      )}
      {masterEffectParameters[kind].map(({ key, label, min, max, step, percent }) => (
        <Slider
          key={key}
          label={label}
          aria-label={`${kind} ${key}`}
          min={min}
          max={max}
          step={step}
          value={value(key)}
          reading={percent ? asPercent(value(key)) : Number(value(key).toFixed(3))}
          onChange={({ target }) => set({ [key]: target.valueAsNumber })}
        />
      ))}
      <Button onClick={() => onChange({ ...item, params: {} })}>Reset customization</Button>
    </Column>
  );
}
