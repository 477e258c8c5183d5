import { Button } from '../../../kit/index.ts';
import type { Shell } from '../../../shell/shell.ts';
import { useShell } from '../../../shell/views/use-shell.ts';
import { screenCaptures } from '../../../video/engine/screen-captures.ts';
import type { GeneratedElementId } from '../../model/layer-makers.ts';
import { addGeneratedElement, addLayerOfKind, addScreenCaptureLayer } from '../../operations/add-layers.ts';
import shared from '../compositor.module.css';
import css from './add-layer.module.css';

const generate = (id: GeneratedElementId) => (shell: Shell) => shell.run(addGeneratedElement, shell.account, id);

const generators: Readonly<Record<string, (shell: Shell) => void>> = {
  Text: generate('title'),
  Scripture: generate('scripture'),
  Generator: generate('mesh'),
  Video: generate('video'),
  Image: generate('image-frame'),
  'Screen Capture'(shell) {
    shell.run(addScreenCaptureLayer, shell.account);
    void screenCaptures.startScreenCapture(shell.state.compositor.selectedLayerId);
  },
  'Web Link': (shell) => shell.run(addLayerOfKind, shell.account, 'web-link'),
  Element: generate('element'),
  'Lower Third': generate('lower'),
};

/** One click, one layer. */
export function GeneratorButtons() {
  const shell = useShell();
  return (
    <section aria-label="Generate compositor elements" className={shared.group}>
      <div className={css.generators}>
        {Object.entries(generators).map(([name, add]) => (
          <Button key={name} onClick={() => add(shell)}>
            {name}
          </Button>
        ))}
      </div>
    </section>
  );
}
