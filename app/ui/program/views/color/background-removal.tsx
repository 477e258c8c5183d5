import { useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { BackgroundRemovalPanel } from '../../../video/views/background-removal-panel.tsx';
import { treatBackground } from '../../operations/background.ts';

export default function BackgroundRemoval() {
  const shell = useShell();
  const value = useSelected(({ program }) => program.liveBackgroundSelection.removal);
  return <BackgroundRemovalPanel value={value} onChange={(removal) => shell.run(treatBackground, { removal })} />;
}
