import {
  BookOpen,
  Film,
  Globe,
  Image,
  type LucideIcon,
  PanelBottom,
  ScreenShare,
  Shapes,
  Sparkles,
  Type,
} from 'lucide-react';
import { Button, Icon } from '../../../kit/index.ts';
import type { Shell } from '../../../shell/shell.ts';
import { useShell } from '../../../shell/use-shell.ts';
import { screenCaptures } from '../../../video/engine/screen-captures.ts';
import type { GeneratedElementId } from '../../model/layer-makers.ts';
import { addGeneratedElement, addLayerOfKind, addScreenCaptureLayer } from '../../operations/add-layers.ts';
import shared from '../compositor.module.css';
import css from './add-layer.module.css';

const generate = (id: GeneratedElementId) => (shell: Shell) => shell.run(addGeneratedElement, shell.account, id);

function captureScreen(shell: Shell): void {
  shell.run(addScreenCaptureLayer, shell.account);
  void screenCaptures.startScreenCapture(shell.state.compositor.selectedLayerId);
}

const generators: readonly (readonly [name: string, icon: LucideIcon, add: (shell: Shell) => void])[] = [
  ['Text', Type, generate('title')],
  ['Scripture', BookOpen, generate('scripture')],
  ['Generator', Sparkles, generate('mesh')],
  ['Video', Film, generate('video')],
  ['Image', Image, generate('image-frame')],
  ['Screen Capture', ScreenShare, captureScreen],
  ['Web Link', Globe, (shell) => shell.run(addLayerOfKind, shell.account, 'web-link')],
  ['Element', Shapes, generate('element')],
  ['Lower Third', PanelBottom, generate('lower')],
];

/** One click, one layer. */
export function GeneratorButtons() {
  const shell = useShell();
  return (
    <section aria-label="Generate compositor elements" className={shared.group}>
      <div className={css.generators}>
        {generators.map(([name, icon, add]) => (
          <Button key={name} onClick={() => add(shell)}>
            <Icon of={icon} />
            {name}
          </Button>
        ))}
      </div>
    </section>
  );
}
