import { useCallback, useSyncExternalStore } from 'react';
import { Endings } from '../../../../shared/endings.ts';
import { cueLabel } from '../../../../shared/lighting/cue-timeline.ts';
import { nextCue } from '../../../../shared/lighting/places.ts';
import { useEngine } from '../../../shell/views/use-engine.ts';
import { type PlaybackControls, playbackControls } from '../../engine/playback/playback-controls.ts';
import type { LightingPlaybackControlsSection as Forms } from '../../model/playback/forms.ts';
import { useDesk, useReport, useShow } from '../use-desk.ts';

export const useControls = (): PlaybackControls => useEngine(playbackControls);

export function useForm<Field extends keyof Forms>(field: Field): Forms[Field] {
  const { forms } = useControls();
  return useSyncExternalStore(forms.subscribe, () => forms.get()[field]);
}

/** Of what the lights do and are asked to do. */
export function useStage<T>(select: (stage: PlaybackControls) => T): T {
  const stage = useControls();
  const subscribe = useCallback(
    (changed: () => void) =>
      new Endings([stage.desk.state, stage.desk.engine.snapshot, stage.forms].map((one) => one.subscribe(changed))).end,
    [stage],
  );
  return useSyncExternalStore(subscribe, () => select(stage));
}

export const useEngineEnabled = (): boolean => useDesk(({ engineEnabled }) => engineEnabled);

/**
 * The list that was chosen, and what GO plays: with its list, where that isn't the one on stage. Its active cue is -1
 * while the engine plays something else.
 */
export function useChosenList() {
  const listId = useForm('listId');
  const show = useShow();
  const list = show.cueLists.find(({ id }) => id === listId);
  const active = useReport((report) => (report?.listId === listId ? report.cueIndex : -1));
  const next = useReport((report) => {
    const found = nextCue(show, report?.playback, listId);
    const isPlain = found?.list === list && [undefined, '', listId].includes(report?.listId);
    return found && (isPlain ? found.cue.name : cueLabel(found.list, found.cue));
  });
  return { list, active, next };
}
