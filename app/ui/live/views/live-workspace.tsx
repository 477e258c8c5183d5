import css from './live-workspace.module.css';
import { OutputPanel } from './output-panel.tsx';
import { Rundown } from './rundown.tsx';

export default function LiveWorkspace() {
  return (
    <div className={css.live}>
      <Rundown />
      <OutputPanel />
    </div>
  );
}
