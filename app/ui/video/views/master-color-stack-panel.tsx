import { ArrowDown, ArrowUp, Copy, X } from 'lucide-react';
import { useRef, useState } from 'react';
import { swapped } from '../../../shared/swapped.ts';
import { Button, CheckBox, Column, NameField, Row, StatusLine, withDeleteConfirmation } from '../../kit/index.ts';
import type { MasterColorLayer, MasterEffects } from '../../program/model/effects.ts';
import { randomUuid } from '../../shell/engine/moment.ts';
import { useStatus } from '../../shell/views/use-status.ts';
import { defaultColorGrade } from '../model/color-grade.ts';
import { colorStackOf, MOST_COLOR_LAYERS, withColorStack } from '../model/master-effects.ts';
import { ColorGradeEditor } from './color-grade-editor.tsx';
import css from './editors.module.css';
import { LutPickerPanel } from './lut-picker-panel.tsx';
import { RowTool } from './row-tool.tsx';

type StackProps = {
  readonly value: MasterEffects;
  readonly onChange: (effects: MasterEffects) => void;
  /** What the operator came for. The stack is the same. */
  readonly mode: MasterColorLayer['kind'];
};

const LONGEST_NAME = 100;

export function MasterColorStackPanel({ value, onChange, mode }: StackProps) {
  const [chosenId, choose] = useState('');
  const status = useStatus();
  const layers = colorStackOf(value);
  const selected = layers.find(({ id }) => id === chosenId) ?? layers.find(({ kind }) => kind === mode) ?? layers[0];
  const isFull = layers.length >= MOST_COLOR_LAYERS;

  // An editor may hand over its last step after its layer has gone, and must not bring the old stack back.
  const latest = useRef(value);
  latest.current = value;
  const edit = (change: (stack: readonly MasterColorLayer[]) => readonly MasterColorLayer[]): void =>
    onChange(withColorStack(latest.current, change(colorStackOf(latest.current))));
  const replace = (layer: MasterColorLayer) => edit((stack) => stack.map((one) => (one.id === layer.id ? layer : one)));
  const insert = (index: number, layer: MasterColorLayer): void => {
    edit((stack) => stack.toSpliced(index, 0, layer));
    choose(layer.id);
  };
  const fresh = (word: string) => ({ id: randomUuid(), name: `${word} ${layers.length + 1}`, enabled: true });

  return (
    <Column gap={10}>
      <p className={css.note}>Top to bottom · select a layer to edit</p>
      <ul aria-label="Master color layers" hidden={layers.length === 0}>
        {layers.map((layer, index) => {
          const { id, name, kind, enabled } = layer;
          const copy = () => ({ ...layer, id: randomUuid(), name: `${name} copy`.slice(0, LONGEST_NAME) });
          const remove = () => edit((stack) => stack.filter((one) => one.id !== id));
          return (
            <li key={id} className={css.layer}>
              <CheckBox
                aria-label={`Enable ${name}`}
                checked={enabled}
                onChange={() => replace({ ...layer, enabled: !enabled })}
              />
              <Button tone="quiet" pressed={layer === selected} onClick={() => choose(id)}>
                {`${kind === 'lut' ? '◈' : '◉'} ${name}`}
              </Button>
              <RowTool
                of={ArrowUp}
                name={`Move ${name} up`}
                disabled={index === 0}
                onClick={() => edit((stack) => swapped(stack, index, -1))}
              />
              <RowTool
                of={ArrowDown}
                name={`Move ${name} down`}
                disabled={index === layers.length - 1}
                onClick={() => edit((stack) => swapped(stack, index, 1))}
              />
              <RowTool
                of={Copy}
                name={`Duplicate ${name}`}
                disabled={isFull}
                onClick={() => insert(index + 1, copy())}
              />
              <RowTool of={X} name={`Remove ${name}`} onClick={withDeleteConfirmation(remove, 'Remove color layer')} />
            </li>
          );
        })}
      </ul>
      <Row>
        <Button
          disabled={isFull}
          onClick={() => insert(layers.length, { ...fresh('Grade'), kind: 'grade', colorGrade: defaultColorGrade() })}
        >
          + Grade layer
        </Button>
        <Button disabled={isFull} onClick={() => insert(layers.length, { ...fresh('LUT'), kind: 'lut' })}>
          + LUT layer
        </Button>
      </Row>
      {selected ? (
        <Column key={selected.id} role="region" aria-label="Selected color layer" gap={10}>
          <NameField
            label="Layer name"
            aria-label="Color layer name"
            maxLength={LONGEST_NAME}
            value={selected.name}
            onValue={(name) => replace({ ...selected, name })}
          />
          {selected.kind === 'grade' ? (
            <ColorGradeEditor
              title="Grade layer"
              initiallyOpen
              value={selected.colorGrade}
              onChange={(colorGrade) => replace({ ...selected, colorGrade })}
            />
          ) : (
            <LutPickerPanel
              title="LUT layer"
              value={selected.lut}
              onChange={(lut) => replace({ ...selected, lut })}
              report={(sentence) => status.say(sentence)}
            />
          )}
        </Column>
      ) : (
        <p className={css.status}>{mode === 'grade' ? 'Add a grade layer to begin.' : 'Add a LUT layer to begin.'}</p>
      )}
      <StatusLine of={status} />
      <p className={css.note}>
        Each layer has its own strength. Layers compile off-thread into one GPU LUT; allow a moment after edits. Up to
        eight layers.
      </p>
    </Column>
  );
}
