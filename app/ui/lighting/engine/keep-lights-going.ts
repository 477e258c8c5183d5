import { isCompanionArmReady, isCompanionOutputReady } from '../../../shared/lighting/companion-status.ts';
import { HANDING_OVER } from '../../shell/engine/console-lock.ts';
import type { Engines } from '../../shell/engines.ts';
import { isTabShown } from '../../shell/model/tabs.ts';
import type { Services } from '../../shell/services.ts';
import type { Shell } from '../../shell/shell.ts';
import { setLightingActive } from '../operations/runtime-status.ts';
import { type LightingConsole, lightingConsole } from './lighting-console.ts';
import { lightsAtStart } from './lights-at-start.ts';

/** What the console does by itself: it looks for the companion, turns output on when all is ready, and saves on leaving. */
export function keepLightsGoing(shell: Shell, _: Services, engines: Engines): () => void {
  const desk = engines.get(lightingConsole);
  const { link, state } = desk;
  const isOffered = () => isTabShown(shell.state.workspace, 'lighting');
  const isNeeded = () => isOffered() || state.get().engineEnabled;

  let seen = { needed: false, enabled: false };
  const followNeed = (): void => {
    const before = seen;
    seen = { needed: isNeeded(), enabled: state.get().engineEnabled };
    if (before.needed && !seen.needed) link.drop();
    if ((seen.needed && !before.needed) || (seen.enabled && !before.enabled)) void link.connectCompanion();
    lightsAtStart.set(isOffered() && state.get().outputWanted);
  };
  const tellShell = (): void => {
    const active = state.get().engineEnabled || link.status.get()?.armed === true;
    if (active !== shell.state.lighting.active) shell.run(setLightingActive, active);
  };

  const ended = new AbortController();
  const { signal } = ended;
  // Not when it is merely hidden: the lights go on while the window is in the tray.
  for (const leaving of ['pagehide', HANDING_OVER]) window.addEventListener(leaving, () => link.drop(true), { signal });
  window.addEventListener('pagehide', desk.autosave.flush, { signal });
  document.addEventListener('visibilitychange', desk.autosave.flush, { signal });
  const endings = [
    () => ended.abort(),
    () => lightsAtStart.set(false),
    shell.watch(({ workspace }) => workspace.hiddenTabs, followNeed),
    state.subscribe(() => {
      followNeed();
      tellShell();
      link.setWanted(state.get().outputWanted);
    }),
    link.status.subscribe(() => {
      followStatus(desk);
      tellShell();
      tickArming(desk);
    }),
  ];
  followNeed();
  return () => {
    for (const end of endings) end();
  };
}

function followStatus(desk: LightingConsole): void {
  const { engine, link } = desk;
  const status = link.status.get();
  engine.follow();
  if (engine.kind.get() === 'companion' && status?.snapshot && !status.snapshot.error) engine.hear(status.snapshot);

  if (desk.meansToPlay && engine.companionEngine && isCompanionOutputReady(status)) desk.startEngine();
}

/** Only with a status in hand: in the middle of an edit, its commands aren't queued yet. */
function tickArming({ state, engine, link, meansToPlay }: LightingConsole): void {
  const { outputWanted, engineEnabled } = state.get();
  const plays = engineEnabled && engine.kind.get() === 'companion' && engine.companionEngine?.commandsPending === false;
  link.setWanted(outputWanted);
  link.tick(meansToPlay && plays && isCompanionArmReady(link.status.get()));
}
