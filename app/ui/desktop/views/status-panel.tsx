/*
 * Draws the foot of the page from two independent parts: the troubles of the opened console, and a
 * connection status that can be hidden. Troubles come from the console's engine and the state of
 * the helper programs from a shared signal. The status reads both, so that a helper's word doesn't
 * contradict a trouble in its workspace. Hiding the status leaves the troubles where they are.
 */
import { useEffect, useState } from 'react';
import { type DesktopBridge, type HelperState, SHOW_STATUS } from '../../../shared/bridge.ts';
import { Button, Menu, MenuItem, MenuLine } from '../../kit/index.ts';
import { lightsAtStart } from '../../lighting/engine/lights-at-start.ts';
import { askForHelpers, helperStatus } from '../../shell/engine/helper-status.ts';
import { openedProduction } from '../../shell/engine/production.ts';
import { troubles } from '../../shell/engine/troubles.ts';
import type { Trouble } from '../../shell/model/trouble.ts';
import type { WorkspaceId } from '../../shell/model/workspace.ts';
import { Signal } from '../../shell/signal.ts';
import { InProduction } from '../../shell/views/in-production.tsx';
import { useSettings } from '../../shell/views/settings.tsx';
import { TroubleBar } from '../../shell/views/trouble-bar.tsx';
import { useServices } from '../../shell/views/use-services.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import css from './status-panel.module.css';

const ONLINE = 'Account and online services require internet.';

/**
 * Takes the place of the troubles while no console is open. It is made once, outside the
 * component, so that every render hands useSignal the same one.
 */
const noTroubles = new Signal<readonly Trouble[]>([]);

/**
 * Makes a click handler that sends a plain event to the window. The menu needs to know nothing of
 * who listens.
 */
const raise = (event: string) => () => void window.dispatchEvent(new Event(event));

/** The one line below every page, which covers nothing: what is broken, and how the programs beside this one are doing. */
export function StatusPanel({ backgroundCount }: { readonly backgroundCount: number | undefined }) {
  const { bridge } = useServices();
  const production = useSignal(openedProduction);
  const standing = useSignal(production?.engines.get(troubles).standing ?? noTroubles);
  const [shown, setShown] = useState(true);

  // The way back after "Hide status". The component stays mounted even when it draws nothing, so
  // it still hears the event.
  useEffect(() => {
    const show = () => setShown(true);
    window.addEventListener(SHOW_STATUS, show);
    return () => window.removeEventListener(SHOW_STATUS, show);
  }, []);

  // Without a bridge the effect does nothing. Otherwise what askForHelpers returns is the
  // clean-up, run on unmount or when the bridge changes.
  useEffect(() => bridge && askForHelpers(bridge), [bridge]);

  // With a console open the foot stays even when the status is hidden, as troubles must still find
  // their place. The return stands below the hooks because React needs them in the same order in
  // every render.
  if (!shown && !production) return null;
  return (
    <footer className={css.foot}>
      {production && (
        <InProduction production={production}>
          <TroubleBar />
        </InProduction>
      )}
      {shown && (
        <ConnectionStatus standing={standing} backgroundCount={backgroundCount} onHide={() => setShown(false)} />
      )}
    </footer>
  );
}

type ConnectionStatusProps = {
  readonly standing: readonly Trouble[];
  readonly backgroundCount: number | undefined;
  readonly onHide: () => void;
};

function ConnectionStatus({ standing, backgroundCount, onHide }: ConnectionStatusProps) {
  const { bridge } = useServices();
  const helpers = useSignal(helperStatus);
  // An empty text draws no line. Each try at opening the folder sets it anew, so an old problem
  // goes once a try succeeds.
  const [problem, setProblem] = useState('');

  /** A companion that answers is not "Ready" to somebody whose lights are dark. */
  const wordFor = (helper: HelperState | undefined, workspace: WorkspaceId): string => {
    // A trouble without a place belongs to no workspace and changes neither word.
    const isTroubled = standing.some(({ place }) => place?.workspace === workspace);
    // A helper whose state is "Ready" reads "See troubles" while its workspace has one. If the
    // helper reports a trouble of its own, its own state is shown, being the closer reason. With
    // no helper known and no trouble standing, the word is "Checking".
    return isTroubled && !helper?.trouble ? 'See troubles' : (helper?.state ?? 'Checking');
  };

  // The line about the program is left out while any trouble stands. The section is a polite live
  // region, so changes in it are read out without interrupting.
  return (
    <section className={css.panel} aria-label="Connection status" aria-live="polite">
      {standing.length === 0 && <About backgroundCount={backgroundCount} />}
      {problem && <small className={css.problem}>{problem}</small>}
      <span>Encoder: {wordFor(helpers?.encoder, 'streaming')}</span>
      <span>Lighting: {wordFor(helpers?.lighting, 'lighting')}</span>
      <div className={css.actions}>
        <Menu tone="quiet" label="Maintenance">
          {bridge && <MenuItem onClick={raise('corvellan-update-check')}>Check app updates</MenuItem>}
          {bridge && <MenuItem onClick={raise('corvellan-backgrounds-check')}>Check background updates</MenuItem>}
          <MenuItem onClick={() => void openDiagnostics(bridge).then(setProblem)}>Open diagnostics folder</MenuItem>
          <MenuLine />
          <MenuItem onClick={() => window.location.assign('/desktop-backgrounds')}>Open offline backgrounds</MenuItem>
        </Menu>
        <Button tone="quiet" onClick={onHide}>
          Hide status
        </Button>
      </div>
    </section>
  );
}

/** Gives its room to troubles. */
function About({ backgroundCount }: Pick<ConnectionStatusProps, 'backgroundCount'>) {
  const { version } = useSettings();
  // The text follows the signal: it promises that lights come on by themselves only while that is
  // set.
  const startup = useSignal(lightsAtStart)
    ? 'Startup does not broadcast. Lighting output turns on when its interface and show are ready.'
    : 'Startup does not broadcast or arm lighting.';
  // Used twice below: as the text, and as the title that shows all of it under the pointer.
  const print = `${startup} ${ONLINE}`;
  // A count of 0 is shown as 0, since ?? replaces only a missing one. The version uses ||, so an
  // empty one reads "Checking" too.
  return (
    <>
      <span>Corvellan Desktop · {version || 'Checking'}</span>
      <span>{backgroundCount ?? 'Checking'} motion backgrounds installed locally</span>
      <small className={css.print} title={print}>
        {print}
      </small>
    </>
  );
}

/** What stood in its way, or nothing. */
async function openDiagnostics(bridge: DesktopBridge | undefined): Promise<string> {
  // The menu offers this item without a bridge as well, so a plain browser gets a reason instead
  // of a press that does nothing.
  if (!bridge) return 'Only the desktop program has a diagnostics folder.';
  // A refusal becomes the returned text. The menu can thus pass the result straight to setProblem
  // without catching anything.
  return bridge.openDiagnostics().catch((refusal: Error) => refusal.message);
}
