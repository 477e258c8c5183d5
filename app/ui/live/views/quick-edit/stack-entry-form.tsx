import { CheckBox, NumberField, Row, Select, TextField } from '../../../kit/index.ts';
import type { LayerStackEntry } from '../../../queue/model/layer-stack.ts';
import { patchLayerStackEntry } from '../../../queue/operations/layer-stack.ts';
import { useShell } from '../../../shell/views/use-shell.ts';

const blends = ['Normal', 'Screen', 'Multiply', 'Overlay'];

export function StackEntryForm({ entry }: { readonly entry: LayerStackEntry }) {
  const shell = useShell();
  const patch = (part: Partial<LayerStackEntry>) => shell.run(patchLayerStackEntry, entry.id, part);
  return (
    <>
      <TextField
        label="Name"
        aria-label="Live layer name"
        value={entry.name}
        onChange={({ target }) => patch({ name: target.value })}
      />
      <Row>
        <NumberField
          grow
          label="Opacity"
          min={0}
          max={100}
          value={entry.opacity}
          onValue={(opacity) => patch({ opacity })}
        />
        <Select
          grow
          label="Blend"
          aria-label="Live layer blend"
          value={entry.blend}
          onChange={({ target }) => patch({ blend: target.value })}
        >
          {blends.map((blend) => (
            <option key={blend}>{blend}</option>
          ))}
        </Select>
      </Row>
      <CheckBox
        label="Show layer"
        checked={entry.enabled}
        onChange={({ target }) => patch({ enabled: target.checked })}
      />
    </>
  );
}
