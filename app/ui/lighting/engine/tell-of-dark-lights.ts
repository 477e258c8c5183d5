import { Endings } from '../../../shared/endings.ts';
import { isCompanionOutputReady, usbPatchesOf } from '../../../shared/lighting/companion-status.ts';
import { lightsWithNamedChoices } from '../../../shared/lighting/fixtures.ts';
import { troubles } from '../../shell/engine/troubles.ts';
import type { Engines } from '../../shell/engines.ts';
import type { Trouble } from '../../shell/model/trouble.ts';
import type { Services } from '../../shell/services.ts';
import type { Shell } from '../../shell/shell.ts';
import { darkUniverses, unheardUniverses } from '../model/dark-universes.ts';
import { needsCompanion } from './keep-lights-going.ts';
import { lightingConsole } from './lighting-console.ts';

/** A companion that is lost, or a cable that is touched, may be back by then. */
const RETURN_MS = 3000;

/** Tells whichever workspace is in front why lights are dark. Ends with the returned function. */
export function tellOfDarkLights(shell: Shell, _services: Services, engines: Engines): () => void {
  const desk = engines.get(lightingConsole);
  const { state, link } = desk;
  const { tell } = engines.get(troubles);
  const openConnections = () => desk.setWorkspace({ section: 'MIDI / Connections' });
  const openPatch = () => desk.setWorkspace({ section: 'Fixtures / Patch' });
  /** Output was on, and nobody has turned it off. */
  let isExpected = false;
  let hasEnded = false;
  let patience: ReturnType<typeof setTimeout> | undefined;
  /** What is missing, and since when. */
  let missing: ReadonlyMap<string, number> = new Map();

  const follow = (): void => {
    const isArmed = link.status.get()?.armed === true;
    isExpected =
      state.get().outputWanted && !link.isSentAway && (isArmed || isExpected || link.armRefusal !== undefined);
    const now = performance.now();
    missing = new Map((link.status.get()?.missing ?? []).map((sentence) => [sentence, missing.get(sentence) ?? now]));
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
    const [unplayable] = lightsWithNamedChoices(show);
    if (unplayable && outputWanted && status && (hasEnded || isCompanionOutputReady(status))) {
      const sentence = `No DMX output: ${unplayable.name} has named choices, which play in simulation only`;
      return [{ sentence, tone: 'error', place: { workspace: 'lighting', open: openPatch } }];
    }
    if (hasEnded) {
      // Whether the stage is dark then, nobody knows: a companion that is only slow keeps it lit.
      if (!status) return [{ sentence: 'The lighting companion doesn’t answer', tone: 'error', place }];
      const reason = link.armRefusal ?? status.usb?.error ?? status.error;
      return [{ sentence: `DMX output ended${reason ? `: ${reason}` : ''}`, tone: 'error', place }];
    }
    if (show.fixtures.length === 0) return [];
    if (!status) {
      const isPutAway = outputWanted && !link.isSentAway && !needsCompanion(shell, desk);
      const sentence = 'The lights are off while Lighting Control is hidden';
      return isPutAway ? [{ sentence, tone: 'warn', place: { workspace: 'lighting' } }] : [];
    }
    if (!outputWanted) {
      const isOff = isCompanionOutputReady(status);
      return isOff ? [{ sentence: 'DMX output is off', tone: 'warn', place: { workspace: 'lighting' } }] : [];
    }
    const lost = [...missing]
      .filter(([, since]) => performance.now() - since >= RETURN_MS)
      .map(([sentence]) => sentence);
    const ways = new Set([...status.routes, ...usbPatchesOf(status.usb)].map(({ universe }) => universe));
    const dark = [
      ...lost.map((sentence): Trouble => ({ sentence, tone: 'error', place })),
      // One that has a way which is missing is told of already.
      ...darkUniverses(show, status)
        .filter((universe) => !ways.has(universe))
        .map((universe): Trouble => ({ sentence: `Universe ${universe} has no way out`, tone: 'warn', place })),
      ...unheardUniverses(show, status).map((universe): Trouble => {
        const sentence = `Universe ${universe} reaches only this computer: add a route to its lights`;
        return { sentence, tone: 'warn', place };
      }),
    ];
    const byHand = workspace.blackout
      ? 'The lights are blacked out'
      : workspace.master === 0 && 'The lights’ grand master is at 0';
    return engineEnabled && byHand
      ? [...dark, { sentence: byHand, tone: 'warn', place: { workspace: 'lighting' } }]
      : dark;
  };

  const endings = new Endings([
    state.subscribe(follow),
    link.status.subscribe(follow),
    shell.watch(({ workspace }) => workspace.hiddenTabs, follow),
    () => clearTimeout(patience),
  ]);
  follow();
  return endings.end;
}
