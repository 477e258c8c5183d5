/*
 * Hands React components the studio and single values out of it. The selecting hooks go through
 * useOfStudio, which subscribes to the studio and reads the value afresh at each notice.
 */
import { useSyncExternalStore } from 'react';
import { useEngine } from '../../shell/views/use-engine.ts';
import { type Studio, studio } from '../engine/studio.ts';
import type { StudioViewState } from '../engine/studio-view.ts';
import type { SongArrangement } from '../model/arrangement.ts';

export const useStudio = (): Studio => useEngine(studio);

/** Renders again only when the selected value is another one, and so not with every tick. */
export function useOfStudio<T>(select: (studio: Studio) => T): T {
  // `select` must return the same reference while nothing has changed: one that builds a new array
  // or object at each call looks changed every time, and React would render without end.
  const own = useStudio();
  return useSyncExternalStore(own.subscribe, () => select(own));
}

export const useSong = <Key extends keyof SongArrangement>(key: Key): SongArrangement[Key] =>
  useOfStudio(({ engine }) => engine.song[key]);

export const useView = <Key extends keyof StudioViewState>(key: Key): StudioViewState[Key] =>
  useOfStudio(({ view }) => view.get()[key]);

export const useLocked = (): boolean => useOfStudio(({ studioLocked }) => studioLocked);
export const useBusy = (): boolean => useOfStudio(({ isBusy }) => isBusy);
export const useRecording = (): boolean => useOfStudio(({ isRecording }) => isRecording);
