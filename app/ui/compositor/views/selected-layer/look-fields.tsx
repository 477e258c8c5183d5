/*
 * Draws three groups of fields for the selected layer: its words, a title's extras and its look.
 * The groups keep no state: they show what the layer holds, and the inputs written out here send
 * onChange a patch with just the changed property. The new value comes back with the next layer.
 * The imported selects and numbers get the same layer and onChange by spreading fields.
 */
import { Choice, ColorField, Column, TextArea, TextField } from '../../../kit/index.ts';
import { backgroundStyleLabels } from '../../../program/model/background-styles.ts';
import { layerKindLabel } from '../../../program/model/layer-kinds.ts';
import { textFonts } from '../../../program/model/text-format.ts';
import css from '../compositor.module.css';
import {
  EffectSelect,
  LayerColor,
  type LayerFieldsProps,
  LayerNumber,
  MotionSelect,
  named,
  TitleLayoutSelect,
  TitleShapeSelect,
} from '../layer-fields.tsx';
import { Section } from './section.tsx';

/**
 * Name and content are sent as typed, without trimming or a fallback.
 */
export function WordFields(fields: LayerFieldsProps) {
  const { layer, onChange } = fields;
  return (
    <Column gap={8}>
      <div className={css.fields}>
        <LayerColor {...fields} label="Color" />
        {/* It may be empty: a lower third without a second line shows it there. */}
        <TextField label="Name" value={layer.name} onChange={({ target }) => onChange({ name: target.value })} />
      </div>
      <TextArea
        label="Content"
        rows={2}
        value={layer.content}
        onChange={({ target }) => onChange({ content: target.value })}
      />
    </Column>
  );
}

export function TitleFields(fields: LayerFieldsProps) {
  const { layer, onChange } = fields;
  // These defaults serve the note alone and aren't written to the layer. With only titleTheme set,
  // say to 'News', the note reads the kind's label, then 'News', then 'Editable'.
  const { titleCategory = layerKindLabel(layer.kind), titleTheme = 'Custom', titleLayout = 'Editable' } = layer;
  // Until an accent is chosen its field shows the layer's color and follows it; the first choice
  // stores titleAccent and ends that. A missing second line shows as empty text, which keeps the
  // field controlled.
  return (
    <Section title={layer.titleTemplateName ?? 'Broadcast Title'}>
      <p className={css.note}>
        {titleCategory} / {titleTheme} / {titleLayout}
      </p>
      <TextField
        label="Second line"
        placeholder="Subtitle, reference, role, translation, or footer"
        value={layer.titleSecondary ?? ''}
        onChange={({ target }) => onChange({ titleSecondary: target.value })}
      />
      <div className={css.fields}>
        <ColorField
          label="Accent"
          value={layer.titleAccent ?? layer.color}
          onChange={({ target }) => onChange({ titleAccent: target.value })}
        />
        <TitleLayoutSelect {...fields} label="Layout" />
        <TitleShapeSelect {...fields} label="Shape" />
      </div>
    </Section>
  );
}

export function LookFields(fields: LayerFieldsProps) {
  const { layer, onChange } = fields;
  // The font size has a range of 16 to 120, but loose lets a typed number go beyond it.
  return (
    <Section title="Look">
      <div className={css.fields}>
        <MotionSelect {...fields} label="Motion" />
        <EffectSelect {...fields} label="Effect" />
      </div>
      <Choice<string>
        label="Background style"
        of={backgroundStyleLabels}
        value={layer.backgroundStyle}
        onValue={(backgroundStyle) => onChange({ backgroundStyle })}
      />
      <div className={css.fields}>
        <Choice
          label="Typeface"
          of={named(textFonts)}
          value={layer.fontFamily}
          onValue={(fontFamily) => onChange({ fontFamily })}
        />
        <LayerNumber {...fields} label="Font" of="fontSize" min={16} max={120} loose />
        <LayerColor {...fields} label="Color" />
      </div>
    </Section>
  );
}
