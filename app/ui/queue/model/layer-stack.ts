import { isFlag, isNumber, isRecordOf, isText } from '../../../shared/check.ts';

/** One entry of the small stack beside the rundown, which scene macros switch in one action. */
export type LayerStackEntry = {
  readonly id: string;
  readonly name: string;
  /** A free description, shown under the name. */
  readonly kind: string;
  readonly enabled: boolean;
  /** Percent. */
  readonly opacity: number;
  readonly blend: string;
};

export const isLayerStackEntry = isRecordOf<LayerStackEntry>({
  id: isText,
  name: isText,
  kind: isText,
  enabled: isFlag,
  opacity: isNumber,
  blend: isText,
});

/** One press for a usual moment of a service: a cue on Program, and the layers that go with it. */
export type SceneMacro = { readonly label: string; readonly cueId: string; readonly layers: readonly string[] };

export const sceneMacros: readonly SceneMacro[] = [
  { label: 'Worship lyrics over camera', cueId: 'song-1', layers: ['camera', 'motion', 'lyrics'] },
  { label: 'Bible full screen', cueId: 'bible-1', layers: ['motion', 'lyrics'] },
  { label: 'Pastor lower third', cueId: 'announce-1', layers: ['camera', 'lower'] },
  { label: 'Offering announcement', cueId: 'media-1', layers: ['motion', 'lyrics', 'lower'] },
];
