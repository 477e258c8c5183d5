import { DestinationsPanel } from './destinations/destinations-panel.tsx';
import { OutputSettings } from './output-settings.tsx';
import { PreflightPanel } from './preflight-panel.tsx';
import { StreamControlPanel } from './stream-control-panel.tsx';
import css from './streaming.module.css';
import { StreamingProgramPanel } from './streaming-program-panel.tsx';

/** From the left: where it goes, what is sent, and the buttons that send it. */
export default function StreamingWorkspace() {
  return (
    <div className={css.workspace}>
      <DestinationsPanel />
      <StreamingProgramPanel />
      <StreamControlPanel />
      <div className={css.side}>
        <OutputSettings />
        <PreflightPanel />
      </div>
    </div>
  );
}
