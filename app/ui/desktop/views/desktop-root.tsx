import { SettingsFromService } from '../../shell/settings.tsx';
import { useServices } from '../../shell/use-services.ts';
import { chosenRoute } from '../model/route.ts';
import { ApplicationMenu } from './application-menu.tsx';
import css from './desktop-root.module.css';
import { HostQuestions } from './host-questions.tsx';
import { OfflineBackgrounds } from './offline-backgrounds.tsx';
import { RouteSwitch } from './route-switch.tsx';
import { StatusPanel } from './status-panel.tsx';

/** The root of every window but the audience's. */
export function DesktopRoot() {
  const route = chosenRoute(window.location);
  const { bridge } = useServices();
  return (
    <SettingsFromService>
      <div className={css.root}>
        {bridge && <ApplicationMenu bridge={bridge} />}
        <div className={css.page}>{route === 'backgrounds' ? <OfflineBackgrounds /> : <RouteSwitch />}</div>
        <StatusPanel />
        {bridge && <HostQuestions bridge={bridge} />}
      </div>
    </SettingsFromService>
  );
}
