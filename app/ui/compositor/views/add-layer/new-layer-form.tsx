import { Button, Choice, NameField, TextField } from '../../../kit/index.ts';
import type { CompositeLayer } from '../../../program/model/layer.ts';
import { type CompositeLayerKind, layerKindLabel, layerKinds } from '../../../program/model/layer-kinds.ts';
import { useRun, useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { addLayerFromForm, selectNewLayerKind } from '../../operations/add-layers.ts';
import { changeCompositor } from '../../operations/layers.ts';
import css from '../compositor.module.css';
import { LayerColor, LayerNumber, MotionSelect } from '../layer-fields.tsx';

/** The order of the field; newer kinds follow. */
const first: readonly CompositeLayerKind[] = [
  'quiz',
  'scoreboard',
  'countdown',
  'timer',
  'animated-title',
  'image',
  'video',
  'video-feed',
  'background',
  'element',
  'lower-third',
];
// A web link comes from the picker only.
const kinds = [...new Set([...first, ...layerKinds])].filter((kind) => kind !== 'web-link');

export function NewLayerForm() {
  const shell = useShell();
  const name = useSelected((state) => state.compositor.name);
  const layer = useSelected((state) => state.compositor.newLayer);
  const onChange = (fields: Partial<CompositeLayer>) =>
    shell.run(changeCompositor, { newLayer: { ...layer, ...fields } });
  const form = { layer, onChange };
  return (
    <section aria-label="New layer" data-midi-scope="new-layer" className={css.group}>
      <NameField
        label="Composition name"
        value={name}
        onValue={(text) => shell.run(changeCompositor, { name: text })}
      />
      <div className={css.fields}>
        <Choice
          label="Layer kind"
          of={kinds.map(
            (kind) => [kind, kind === 'background' ? 'Generator Background' : layerKindLabel(kind)] as const,
          )}
          value={layer.kind}
          missing={layerKindLabel(layer.kind)}
          onValue={(kind) => shell.run(selectNewLayerKind, kind)}
        />
        <TextField
          label="Name"
          placeholder="Layer name"
          value={layer.name}
          onChange={({ target }) => onChange({ name: target.value })}
        />
      </div>
      <TextField
        label="Content"
        placeholder="Text, source name, image note, camera feed, or media URL"
        value={layer.content}
        onChange={({ target }) => onChange({ content: target.value })}
      />
      <div className={css.fields}>
        <LayerNumber {...form} label="Start" of="start" min={0} />
        <LayerNumber {...form} label="Length" of="duration" min={1} />
        <LayerNumber {...form} label="Opacity" of="opacity" min={0} max={100} />
      </div>
      <div className={css.fields}>
        <MotionSelect {...form} label="Motion" />
        <LayerColor {...form} label="Color" />
      </div>
      <Button tone="primary" onClick={useRun(addLayerFromForm, shell.account)}>
        Add Selected Type
      </Button>
    </section>
  );
}
