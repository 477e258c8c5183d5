import { useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { MasterEffectsPanel } from '../../../video/views/master-effects-panel.tsx';
import { setPreviewMasterEffects } from '../../operations/master-effects.ts';

export function MasterButtons() {
  const shell = useShell();
  const effects = useSelected(({ program }) => program.previewMasterEffects);
  return <MasterEffectsPanel value={effects} onChange={(next) => shell.run(setPreviewMasterEffects, next)} />;
}
