import { TextField } from '../../../kit/index.ts';
import type { CompositeLayer } from '../../../program/model/layer.ts';
import { updateEditedLayer } from '../../../program/operations/edited-layer.ts';
import { useShell } from '../../../shell/use-shell.ts';

export function LayerForm({ layer }: { readonly layer: CompositeLayer }) {
  const shell = useShell();
  return (
    <TextField
      label="Name"
      aria-label="Composition layer name"
      value={layer.name}
      onChange={({ target }) => shell.run(updateEditedLayer, layer.id, { name: target.value })}
    />
  );
}
