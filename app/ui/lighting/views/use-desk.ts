import { useCallback, useMemo, useSyncExternalStore } from 'react';
import { Endings } from '../../../shared/endings.ts';
import type { CompanionStatus } from '../../../shared/lighting/companion-status.ts';
import type { LightingWorkspaceState } from '../../../shared/lighting/console-workspace.ts';
import type { LightingEngineSnapshot } from '../../../shared/lighting/protocol.ts';
import type { LightingLook, LightingShow } from '../../../shared/lighting/show.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { type LightingConsole, lightingConsole } from '../engine/lighting-console.ts';
import { darkUniverses } from '../model/dark-universes.ts';
import type { DeskState } from '../model/desk-state.ts';
import { type OutputNow, outputNow } from '../model/output-now.ts';
import { lightsOf } from '../model/programmer.ts';

// Each draws anew only when its selected part is another one: select a number, a text or a part that exists already.

export const useConsole = (): LightingConsole => useEngine(lightingConsole);

export function useDesk<T>(select: (desk: DeskState) => T): T {
  const { state } = useConsole();
  return useSyncExternalStore(state.subscribe, () => select(state.get()));
}

export const useShow = (): LightingShow => useDesk(({ show }) => show);

export const useWorkspace = <F extends keyof LightingWorkspaceState>(field: F): LightingWorkspaceState[F] =>
  useDesk(({ workspace }) => workspace[field]);

/** Of the engine's last report; there is none while it is off. */
export function useReport<T>(select: (report: LightingEngineSnapshot | undefined) => T): T {
  const { snapshot } = useConsole().engine;
  return useSyncExternalStore(snapshot.subscribe, () => select(snapshot.get()));
}

/** Of the look on stage, before the masters. */
export function useStageLook<T>(select: (look: LightingLook) => T): T {
  const desk = useConsole();
  const subscribe = useCallback(
    (changed: () => void) => new Endings([desk.state.subscribe(changed), desk.engine.snapshot.subscribe(changed)]).end,
    [desk],
  );
  return useSyncExternalStore(subscribe, () => select(desk.stageLook));
}

/** Of the companion's last status; there is none without one. */
export function useCompanionStatus<T>(select: (status: CompanionStatus | undefined) => T): T {
  const { status } = useConsole().link;
  return useSyncExternalStore(status.subscribe, () => select(status.get()));
}

/** The universes that have lights and no way out, in words; empty without any, or without a companion. */
export function useDarkUniverses(): string {
  const show = useShow();
  return useCompanionStatus((status) => (status ? darkUniverses(show, status).join(', ') : ''));
}

export function useOutputNow<Part extends keyof OutputNow>(part: Part): OutputNow[Part] {
  const [show, isWanted] = [useShow(), useDesk(({ outputWanted }) => outputWanted)];
  return useCompanionStatus((status) => outputNow(show, status, isWanted)[part]);
}

export function useSelectedLights() {
  const [show, selected] = [useShow(), useWorkspace('selected')];
  return useMemo(() => lightsOf(show, selected), [show, selected]);
}
