/*
 * Draws the controls for a background's shader parameters: three colors, a grid of sliders and a
 * blend mode. Colors and sliders are drawn from the tables above the component, so a parameter's
 * range is changed there. Each control calls one setter, which sends on the whole set with one
 * value replaced.
 */
import { Choice, ColorField, Grid, Row, Slider } from '../../../kit/index.ts';
import { imageBlends } from '../../../program/model/layer-choices.ts';
import type { ProceduralParams } from '../../../program/model/procedural.ts';
import { accentFallback } from '../../../program/scene/layer-content.ts';
import { hundredths } from '../../model/timeline.ts';
import css from '../compositor.module.css';
import type { LayerFieldsProps } from '../layer-fields.tsx';
import { Section } from './section.tsx';

/**
 * Name, min, max and step. The min is also what a slider shows for a missing parameter: without
 * scale it stands at 0.2, without randomSeed at 1, and nothing is stored until it is moved. The
 * names stay literal types through as const, so the setter can check them against
 * ProceduralParams.
 */
const sliders = [
  ['speed', 0, 2, 0.01],
  ['scale', 0.2, 4, 0.01],
  ['brightness', 0, 2, 0.01],
  ['contrast', 0, 2, 0.01],
  ['saturation', 0, 2, 0.01],
  ['opacity', 0, 1, 0.01],
  ['glow', 0, 2, 0.01],
  ['blur', 0, 8, 0.1],
  ['noise', 0, 2, 0.01],
  ['direction', 0, 360, 1],
  ['rotation', 0, 360, 1],
  ['wind', -1, 1, 0.01],
  ['intensity', 0, 2, 0.01],
  ['density', 0, 2, 0.01],
  ['particleCount', 0, 240, 1],
  ['turbulence', 0, 2, 0.01],
  ['randomSeed', 1, 9999, 1],
] as const;

const colors = ['color1', 'color2', 'color3'] as const;

/**
 * Takes multiply out of the modes offered below; the image tools offer imageBlends whole.
 */
const { multiply, ...blends } = imageBlends;

/**
 * Puts a space before each capital, then raises the first letter: particleCount becomes 'particle
 * Count', then 'Particle Count'.
 */
const camelCaseToLabel = (name: string): string =>
  name.replace(/[A-Z]/g, ' $&').replace(/^./, (first) => first.toUpperCase());

/** Files may bring a background with some of its parameters only. */
type ProceduralFieldsProps = LayerFieldsProps & { readonly params: ProceduralParams };

export function ProceduralFields({ layer, onChange, params }: ProceduralFieldsProps) {
  // The patch carries proceduralParams as one property, so the other parameters are copied in with
  // the new value. Those that were missing stay missing.
  const setProceduralParam = (name: keyof ProceduralParams, value: string | number) =>
    onChange({ proceduralParams: { ...params, [name]: value } });
  return (
    <Section title={layer.proceduralPresetName ?? 'Procedural Background'}>
      <p className={css.note}>
        {[layer.proceduralCategory, layer.proceduralMotif, 'WebGL shader controls'].filter(Boolean).join(' / ')}
      </p>
      <Row gap={12}>
        {colors.map((name, index) => (
          <ColorField
            key={name}
            label={`Color ${index + 1}`}
            value={params[name] ?? accentFallback}
            onChange={({ target }) => setProceduralParam(name, target.value)}
          />
        ))}
      </Row>
      <Grid least={112} style={{ gap: '2px 14px' }}>
        {sliders.map(([name, min, max, step]) => (
          <Slider
            key={name}
            label={camelCaseToLabel(name)}
            {...{ min, max, step }}
            value={params[name] ?? min}
            reading={hundredths(params[name] ?? min)}
            onChange={({ target }) => setProceduralParam(name, target.valueAsNumber)}
          />
        ))}
      </Grid>
      <Choice<string>
        label="Blend Mode"
        of={blends}
        value={params.blendMode}
        onValue={(mode) => setProceduralParam('blendMode', mode)}
      />
    </Section>
  );
}
