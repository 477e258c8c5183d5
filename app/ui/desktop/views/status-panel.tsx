import { useEffect, useState } from 'react';
import { type DesktopBridge, type HelperStatus, SHOW_STATUS } from '../../../shared/bridge.ts';
import { Button } from '../../kit/index.ts';
import { useSettings } from '../../shell/settings.tsx';
import { useServices } from '../../shell/use-services.ts';
import css from './status-panel.module.css';

const STATUS_MS = 3_000;

const raise = (event: string) => () => void window.dispatchEvent(new Event(event));

/** How the programs beside this one are doing. Has its own place below the page, and so covers nothing. */
export function StatusPanel({ backgroundCount }: { readonly backgroundCount: number | undefined }) {
  const { bridge } = useServices();
  const { version } = useSettings();
  const [shown, setShown] = useState(true);
  const [helpers, setHelpers] = useState<HelperStatus>();
  const [problem, setProblem] = useState('');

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
      <div className={css.line}>
        <span>Corvellan Desktop · {version || 'Checking'}</span>
        <span>Encoder: {helpers?.encoder.state ?? 'Checking'}</span>
        <span>Lighting: {helpers?.lighting.state ?? 'Checking'}</span>
        <span>{backgroundCount ?? 'Checking'} motion backgrounds installed locally</span>
        {problem && <span className={css.problem}>{problem}</span>}
      </div>
      <small>Startup does not broadcast or arm lighting. Account and online services require internet.</small>
      <div className={css.actions}>
        <a href="/desktop-backgrounds">Open offline backgrounds</a>
        <Button tone="quiet" onClick={() => void openDiagnostics(bridge).then(setProblem)}>
          Open diagnostics folder
        </Button>
        <Button tone="quiet" onClick={raise('corvellan-update-check')}>
          Check app updates
        </Button>
        <Button tone="quiet" onClick={raise('corvellan-backgrounds-check')}>
          Check background updates
        </Button>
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
