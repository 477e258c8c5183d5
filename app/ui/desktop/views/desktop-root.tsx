/*
 * Puts a window together: menus on top, the page chosen by the address, the status lines, and the
 * menu and questions that need the desktop host. The bridge from the services decides what is
 * drawn: without it the parts that talk to the host are left out, while the page and the status
 * panel remain.
 */
import { useState } from 'react';
import { names } from '../../kit/names.ts';
import { SettingsFromService } from '../../shell/views/settings.tsx';
import { useServices } from '../../shell/views/use-services.ts';
import { chosenRoute } from '../model/route.ts';
import { AppUpdateNotice } from './app-update-notice.tsx';
import { ApplicationMenu } from './application-menu.tsx';
import { BackgroundUpdateNotice } from './background-update-notice.tsx';
import css from './desktop-root.module.css';
import { HostQuestions } from './host-questions.tsx';
import { OfflineBackgrounds } from './offline-backgrounds.tsx';
import { RouteSwitch } from './route-switch.tsx';
import { StatusPanel } from './status-panel.tsx';
import { TextFieldMenu } from './text-field-menu.tsx';

/** The root of every window but the audience's. */
export function DesktopRoot() {
  // Only the backgrounds route is told apart here; for the other three RouteSwitch is drawn.
  const route = chosenRoute(window.location);
  const { bridge } = useServices();
  return (
    <SettingsFromService>
      <div className={names(css.root, bridge && css.withMenus)}>
        {bridge && <ApplicationMenu bridge={bridge} />}
        <div className={css.page}>{route === 'backgrounds' ? <OfflineBackgrounds /> : <RouteSwitch />}</div>
        <StatusLines />
        {bridge && <TextFieldMenu bridge={bridge} />}
        {bridge && <HostQuestions bridge={bridge} />}
      </div>
    </SettingsFromService>
  );
}

/** Apart from the page, which their news must not draw again. */
function StatusLines() {
  const { bridge } = useServices();
  // Kept here and not in the root, so a new count draws these lines again and not the page. It is
  // undefined until the update notice passes on a reply, and stays so without a bridge.
  const [backgroundCount, setBackgroundCount] = useState<number>();
  return (
    <>
      {bridge && <AppUpdateNotice updates={bridge.updates} />}
      {bridge && <BackgroundUpdateNotice backgrounds={bridge.backgrounds} onCount={setBackgroundCount} />}
      <StatusPanel backgroundCount={backgroundCount} />
    </>
  );
}
