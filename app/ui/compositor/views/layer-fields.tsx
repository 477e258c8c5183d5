import { Diamond } from 'lucide-react';
import type { ComponentProps } from 'react';
import { Choice, ColorField, NumberField } from '../../kit/index.ts';
import { effectLabel, layerEffectCategories } from '../../library/model/layer-effects.ts';
import type { KeyframeParameter } from '../../program/model/keyframe.ts';
import type { CompositeLayer } from '../../program/model/layer.ts';
import { motionLabels } from '../../program/model/motion.ts';
import { titleLayouts, titleShapes } from '../../program/model/title-looks.ts';
import type { NewLayer } from '../model/layer-makers.ts';
import { hundredths } from '../model/timeline.ts';
import css from './compositor.module.css';

/** Fields of a layer, wherever it stands: they tell what was changed, and whoever shows them knows where it goes. */
export type LayerFieldsProps<Layer = NewLayer> = {
  readonly layer: Layer;
  readonly onChange: (fields: Partial<CompositeLayer>) => void;
};

type Labelled = LayerFieldsProps & { readonly label: string; readonly 'aria-label'?: string };

type NumberParameter = {
  [Name in KeyframeParameter]: NonNullable<CompositeLayer[Name]> extends number ? Name : never;
}[KeyframeParameter];

type LayerNumberProps = Labelled &
  Pick<ComponentProps<typeof NumberField>, 'min' | 'max' | 'step' | 'loose'> & {
    readonly of: NumberParameter;
    /** What a layer shows that names none. */
    readonly absent?: number;
  };

export function LayerNumber({ layer, onChange, label, of, absent = 0, ...field }: LayerNumberProps) {
  return (
    <NumberField
      {...field}
      label={<ParameterLabel layer={layer} label={label} of={of} />}
      value={hundredths(layer[of] ?? absent)}
      onValue={(value) => onChange({ [of]: value })}
    />
  );
}

export function LayerColor({ layer, onChange, label }: Labelled) {
  return (
    <ColorField
      label={<ParameterLabel layer={layer} label={label} of="color" />}
      value={layer.color}
      onChange={({ target }) => onChange({ color: target.value })}
    />
  );
}

/** Tells why a field seems to do nothing: keyframes overrule it. */
function ParameterLabel({ layer, label, of }: Omit<Labelled, 'onChange'> & { readonly of: KeyframeParameter }) {
  const isKeyed = layer.keyframes?.some(({ parameter }) => parameter === of);
  return (
    <>
      {label}
      {isKeyed && (
        <span aria-hidden className={css.keyed} title="Keyframed: set a keyframe to show a new value">
          <Diamond size={9} fill="currentColor" />
        </span>
      )}
    </>
  );
}

export function MotionSelect({ layer, onChange, ...names }: Labelled) {
  return (
    <Choice<string> {...names} of={motionLabels} value={layer.motion} onValue={(motion) => onChange({ motion })} />
  );
}

const effects = layerEffectCategories.map(({ category, effects }) => ({
  group: category,
  of: effects.map((effect) => [effect, effectLabel(effect)] as const),
}));

export function EffectSelect({ layer, onChange, ...names }: Labelled) {
  return <Choice<string> {...names} of={effects} value={layer.effect} onValue={(effect) => onChange({ effect })} />;
}

/** Values with their names, for a `Choice`. Most are their own. */
export const named = <T extends string>(values: readonly T[], name = (value: T): string => value) =>
  Object.fromEntries(values.map((value) => [value, name(value)])) as Readonly<Record<T, string>>;

/** A title without a layout looks like none of them: it has no panel behind its words. */
const layouts = { '': 'Custom', ...named(titleLayouts) };

export function TitleLayoutSelect({ layer, onChange, ...names }: Labelled) {
  return (
    <Choice<string>
      {...names}
      of={layouts}
      value={layer.titleLayout ?? ''}
      onValue={(layout) => onChange({ titleLayout: layout || undefined })}
    />
  );
}

export function TitleShapeSelect({ layer, onChange, ...names }: Labelled) {
  return (
    <Choice<string>
      {...names}
      of={named(titleShapes)}
      value={layer.titleShape ?? titleShapes[0]}
      onValue={(titleShape) => onChange({ titleShape })}
    />
  );
}
