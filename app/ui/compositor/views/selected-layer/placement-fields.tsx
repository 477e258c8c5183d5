/*
 * Edits where and when the selected layer shows: its transform, and its timing with the span of
 * its effect. The two groups get their layer differently: the transform asks the state for it,
 * while the timing takes the one it is given, whose times are the real ones. Five of the numbers
 * also carry props for control mapping.
 */
import { controlMappingProps } from '../../../control/model/control-mapping.ts';
import { Button, Choice, NumberField } from '../../../kit/index.ts';
import { layerBlends } from '../../../program/model/layer-choices.ts';
import { useSelectedLayer } from '../../../program/views/selected-layer.ts';
import { useRun } from '../../../shell/views/use-shell.ts';
import { clipSpan } from '../../model/clip.ts';
import { hundredths } from '../../model/timeline.ts';
import { setTransformKeyframes } from '../../operations/keyframes.ts';
import css from '../compositor.module.css';
import { type LayerFieldsProps, LayerNumber } from '../layer-fields.tsx';
import { Section } from './section.tsx';

/**
 * Turns 'x' into the mapping name 'selected-layer-x'. The name holds no layer id, so it stays the
 * same whichever layer is selected.
 */
const mapped = (name: 'opacity' | 'scale' | 'rotate' | 'x' | 'y') => controlMappingProps(`selected-layer-${name}`);

export function TransformFields({ onChange }: Pick<LayerFieldsProps, 'onChange'>) {
  // The layer in the panel's fields has x, y and rotate fixed at 0 and scale at 100, so the real
  // one must be read here. The props take onChange alone, which keeps the fixed layer from being
  // used by mistake.
  const layer = useSelectedLayer();
  // The ranges are those of a fader. Who types a number beyond them means it: a title may slide in from outside.
  const loose = { layer, onChange, loose: true };
  // Reset 3D sends its four values in one patch: both tilts and the rotation go to 0 and the scale
  // to 100. It leaves x, y and depth as they are.
  return (
    <Section title="Transform">
      <div className={css.fields}>
        <LayerNumber {...loose} {...mapped('x')} label="X" of="x" min={-80} max={80} />
        <LayerNumber {...loose} {...mapped('y')} label="Y" of="y" min={-80} max={80} />
        <LayerNumber {...loose} {...mapped('scale')} label="Scale" of="scale" min={1} max={1000} />
      </div>
      <div className={css.fields}>
        <LayerNumber {...loose} {...mapped('rotate')} label="Rotate Z" of="rotate" min={-360} max={360} />
        <LayerNumber {...loose} label="Tilt X" of="rotateX" min={-85} max={85} />
        <LayerNumber {...loose} label="Tilt Y" of="rotateY" min={-85} max={85} />
      </div>
      <div className={css.fields}>
        <LayerNumber {...loose} label="3D" of="depth" min={-240} max={240} />
        <LayerNumber {...loose} label="Blur" of="layerBlur" min={0} max={24} step={0.25} />
        <LayerNumber {...loose} label="Shadow" of="shadow" absent={64} min={0} max={100} />
      </div>
      <Choice<string>
        label="Layer blend mode"
        of={layerBlends}
        value={layer.layerBlend ?? 'normal'}
        onValue={(layerBlend) => onChange({ layerBlend })}
      />
      <div className={css.fields}>
        <Button onClick={() => onChange({ rotateX: 0, rotateY: 0, rotate: 0, scale: 100 })}>Reset 3D</Button>
        <Button onClick={useRun(setTransformKeyframes)}>Key Transform</Button>
      </div>
    </Section>
  );
}

export function TimingFields(fields: LayerFieldsProps) {
  const { layer } = fields;
  // Without times of its own an effect spans the clip's length: with a duration of 8 it ends at 8.
  // With effectStart 2 and effectDuration 3 it ends at 5. Effect Len gets the same fallback
  // through absent, so keep the two alike.
  const { duration, effectStart = 0, effectDuration = duration } = layer;
  return (
    <Section title="Timing" state={clipSpan(layer)}>
      <div className={css.fields}>
        <LayerNumber {...fields} label="Start" of="start" min={0} />
        <LayerNumber {...fields} label="Length" of="duration" min={1} />
        <LayerNumber {...fields} {...mapped('opacity')} label="Opacity" of="opacity" min={0} max={100} />
      </div>
      <div className={css.fields}>
        <LayerNumber {...fields} label="Effect In" of="effectStart" min={0} step={0.25} />
        <LayerNumber {...fields} label="Effect Len" of="effectDuration" absent={duration} min={0.25} step={0.25} />
        <ReadOnlyNumber label="Effect Ends" value={effectStart + effectDuration} />
      </div>
    </Section>
  );
}

/**
 * For numbers that follow from others, such as an effect's end or a trimmed clip's length. There
 * is nothing to store, so onValue does nothing.
 */
export function ReadOnlyNumber({ label, value }: { readonly label: string; readonly value: number }) {
  return <NumberField readOnly label={label} value={hundredths(value)} onValue={() => {}} />;
}
