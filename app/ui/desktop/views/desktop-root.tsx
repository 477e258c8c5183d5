import { SettingsFromService } from '../../shell/settings.tsx';
import { chosenRoute } from '../model/route.ts';
import css from './desktop-root.module.css';
import { OfflineBackgrounds } from './offline-backgrounds.tsx';
import { RouteSwitch } from './route-switch.tsx';
import { StatusPanel } from './status-panel.tsx';

/** The root of every window but the audience's. */
export function DesktopRoot() {
  const route = chosenRoute(window.location);
  return (
    <SettingsFromService>
      <div className={css.root}>
        <div className={css.page}>{route === 'backgrounds' ? <OfflineBackgrounds /> : <RouteSwitch />}</div>
        <StatusPanel />
      </div>
    </SettingsFromService>
  );
}
