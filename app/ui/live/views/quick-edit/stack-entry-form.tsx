/*
 * Edits one layer stack entry: its name, opacity, blend and whether it shows. No draft is kept
 * here; the fields show what `entry` holds and pass a change to `patch`, which runs the stack
 * operation for that entry's id.
 */
import { CheckBox, Choice, NameField, NumberField, Row } from '../../../kit/index.ts';
import type { LayerStackEntry } from '../../../queue/model/layer-stack.ts';
import { patchLayerStackEntry } from '../../../queue/operations/layer-stack.ts';
import { useShell } from '../../../shell/views/use-shell.ts';

const blends = ['Normal', 'Screen', 'Multiply', 'Overlay'];

export function StackEntryForm({ entry }: { readonly entry: LayerStackEntry }) {
  const shell = useShell();
  // Takes the changed keys alone, so ticking the box sends `{ enabled: true }` and leaves name,
  // opacity and blend out of the call.
  const patch = (part: Partial<LayerStackEntry>) => shell.run(patchLayerStackEntry, entry.id, part);
  return (
    <>
      <NameField label="Name" aria-label="Live layer name" value={entry.name} onValue={(name) => patch({ name })} />
      <Row>
        <NumberField
          grow
          label="Opacity"
          min={0}
          max={100}
          value={entry.opacity}
          onValue={(opacity) => patch({ opacity })}
        />
        <Choice
          grow
          label="Blend"
          aria-label="Live layer blend"
          of={blends}
          value={entry.blend}
          onValue={(blend) => patch({ blend })}
        />
      </Row>
      <CheckBox
        label="Show layer"
        checked={entry.enabled}
        onChange={({ target }) => patch({ enabled: target.checked })}
      />
    </>
  );
}
