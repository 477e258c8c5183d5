import { DestinationsPanel } from './destinations/destinations-panel.tsx';
import { GuestHostPanel } from './guests/guest-host-panel.tsx';
import { OutputSettings } from './output-settings.tsx';
import { PreflightPanel } from './preflight-panel.tsx';
import { StreamControlPanel } from './stream-control-panel.tsx';
import css from './streaming.module.css';
import { StreamingProgramPanel } from './streaming-program-panel.tsx';

/** From the left: who calls in, where it goes, what is sent, and the buttons that send it. */
export default function StreamingWorkspace() {
  return (
    <div className={css.workspace}>
      <div className={css.first}>
        <GuestHostPanel />
        <DestinationsPanel />
      </div>
      <StreamingProgramPanel />
      <StreamControlPanel />
      <div className={css.side}>
        <OutputSettings />
        <PreflightPanel />
      </div>
    </div>
  );
}
