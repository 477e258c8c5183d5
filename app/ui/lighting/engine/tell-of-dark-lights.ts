import { isCompanionOutputReady } from '../../../shared/lighting/companion-status.ts';
import { troubles } from '../../shell/engine/troubles.ts';
import type { Engines } from '../../shell/engines.ts';
import type { Trouble } from '../../shell/model/trouble.ts';
import type { Services } from '../../shell/services.ts';
import type { Shell } from '../../shell/shell.ts';
import { darkUniverses } from '../model/dark-universes.ts';
import { lightingConsole } from './lighting-console.ts';

/** A change of the patch ends output for a moment, and the console turns it on again by itself. */
const RETURN_MS = 3000;

/** Tells whichever workspace is in front why lights are dark. Ends with the returned function. */
export function tellOfDarkLights(_shell: Shell, _services: Services, engines: Engines): () => void {
  const desk = engines.get(lightingConsole);
  const { state, link } = desk;
  const { tell } = engines.get(troubles);
  const openConnections = () => desk.setWorkspace({ section: 'MIDI / Connections' });
  /** Output was on, and nobody has turned it off. */
  let isExpected = false;
  let hasEnded = false;
  let patience: ReturnType<typeof setTimeout> | undefined;

  const follow = (): void => {
    const isArmed = link.status.get()?.armed === true;
    isExpected = state.get().outputWanted && !link.isSentAway && (isArmed || isExpected);
    if (!isExpected || isArmed) {
      clearTimeout(patience);
      patience = undefined;
      hasEnded = false;
    } else
      patience ??= setTimeout(() => {
        hasEnded = true;
        follow();
      }, RETURN_MS);
    tell('lights', find());
  };

  const find = (): readonly Trouble[] => {
    const status = link.status.get();
    const { show, outputWanted, engineEnabled, workspace } = state.get();
    const place = { workspace: 'lighting', open: openConnections } as const;
    if (hasEnded) {
      const reason = status ? (status.usb?.error ?? status.error) : 'the lighting companion is gone';
      return [{ sentence: `DMX output ended${reason ? `: ${reason}` : ''}`, tone: 'error', place }];
    }
    if (!status || show.fixtures.length === 0) return [];
    if (!outputWanted) {
      const isOff = isCompanionOutputReady(status);
      return isOff ? [{ sentence: 'DMX output is off', tone: 'warn', place: { workspace: 'lighting' } }] : [];
    }
    const dark = darkUniverses(show, status).map(
      (universe): Trouble => ({ sentence: `Universe ${universe} has no way out`, tone: 'warn', place }),
    );
    const isBlackedOut = workspace.blackout && engineEnabled;
    return isBlackedOut
      ? [...dark, { sentence: 'The lights are blacked out', tone: 'warn', place: { workspace: 'lighting' } }]
      : dark;
  };

  const endings = [state.subscribe(follow), link.status.subscribe(follow), () => clearTimeout(patience)];
  follow();
  return () => {
    for (const end of endings) end();
  };
}
