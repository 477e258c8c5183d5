import { useEffect, useState } from 'react';
import { type DesktopBridge, type HelperStatus, SHOW_STATUS } from '../../../shared/bridge.ts';
import { Button, Menu, MenuItem, MenuLine } from '../../kit/index.ts';
import { lightsAtStart } from '../../lighting/engine/lights-at-start.ts';
import { useSettings } from '../../shell/views/settings.tsx';
import { useServices } from '../../shell/views/use-services.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import css from './status-panel.module.css';

const STATUS_MS = 3_000;
const ONLINE = 'Account and online services require internet.';

const raise = (event: string) => () => void window.dispatchEvent(new Event(event));

/** How the programs beside this one are doing. Has one line of its own below the page, and so covers nothing. */
export function StatusPanel({ backgroundCount }: { readonly backgroundCount: number | undefined }) {
  const { bridge } = useServices();
  const { version } = useSettings();
  const [shown, setShown] = useState(true);
  const [helpers, setHelpers] = useState<HelperStatus>();
  const [problem, setProblem] = useState('');
  const startup = useSignal(lightsAtStart)
    ? 'Startup does not broadcast. Lighting output turns on when its interface and show are ready.'
    : 'Startup does not broadcast or arm lighting.';
  const print = problem || `${startup} ${ONLINE}`;

  useEffect(() => {
    const show = () => setShown(true);
    window.addEventListener(SHOW_STATUS, show);
    return () => window.removeEventListener(SHOW_STATUS, show);
  }, []);

  useEffect(() => {
    if (!bridge) return;
    // While the host starts again nobody answers; what it said last stands until then.
    const ask = () => void bridge.status().then(setHelpers, () => {});
    ask();
    const timer = setInterval(ask, STATUS_MS);
    return () => clearInterval(timer);
  }, [bridge]);

  if (!shown) return null;
  return (
    <section className={css.panel} aria-label="Connection status" aria-live="polite">
      <span>Corvellan Desktop · {version || 'Checking'}</span>
      <span>Encoder: {helpers?.encoder.state ?? 'Checking'}</span>
      <span>Lighting: {helpers?.lighting.state ?? 'Checking'}</span>
      <span>{backgroundCount ?? 'Checking'} motion backgrounds installed locally</span>
      <small className={problem ? css.problem : css.print} title={print}>
        {print}
      </small>
      <div className={css.actions}>
        <Menu tone="quiet" label="Maintenance">
          <MenuItem onClick={raise('corvellan-update-check')}>Check app updates</MenuItem>
          <MenuItem onClick={raise('corvellan-backgrounds-check')}>Check background updates</MenuItem>
          <MenuItem onClick={() => void openDiagnostics(bridge).then(setProblem)}>Open diagnostics folder</MenuItem>
          <MenuLine />
          <MenuItem onClick={() => window.location.assign('/desktop-backgrounds')}>Open offline backgrounds</MenuItem>
        </Menu>
        <Button tone="quiet" onClick={() => setShown(false)}>
          Hide status
        </Button>
      </div>
    </section>
  );
}

/** What stood in its way, or nothing. */
async function openDiagnostics(bridge: DesktopBridge | undefined): Promise<string> {
  if (!bridge) return 'Only the desktop program has a diagnostics folder.';
  return bridge.openDiagnostics().catch((refusal: Error) => refusal.message);
}
