import { useSyncExternalStore } from 'react';
import { placeOf } from '../../../../shared/lighting/places.ts';
import { useEngine } from '../../../shell/views/use-engine.ts';
import { type PlaybackControls, playbackControls } from '../../engine/playback/playback-controls.ts';
import type { LightingPlaybackControlsSection as Forms } from '../../model/playback/forms.ts';
import { useDesk, useReport } from '../use-desk.ts';

export const useControls = (): PlaybackControls => useEngine(playbackControls);

export function useForm<Field extends keyof Forms>(field: Field): Forms[Field] {
  const { forms } = useControls();
  return useSyncExternalStore(forms.subscribe, () => forms.get()[field]);
}

export const useEngineEnabled = (): boolean => useDesk(({ engineEnabled }) => engineEnabled);

/** The list that GO plays on. Its active cue is -1 while the engine plays something else. */
export function useChosenList() {
  const listId = useForm('listId');
  const list = useDesk(({ show }) => show.cueLists.find(({ id }) => id === listId));
  const active = useReport((report) => (report?.listId === listId ? report.cueIndex : -1));
  const place = useReport((report) => placeOf(report?.playback, listId));
  return { list, active, next: list?.cues[place + 1] };
}
