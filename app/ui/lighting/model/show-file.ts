import { LARGEST_SHOW } from '../../../shared/lighting/parse-show.ts';
import type { LightingShow } from '../../../shared/lighting/show.ts';

export const SHOW_FILE_NAME = 'corvellan-lighting-show.json';

/** As a file counts: in bytes of UTF-8. */
const sizeOf = (text: string): number => encodeURI(text).replace(/%../g, '.').length;

/** Indented for people, unless the file would then be too large to be imported again. */
export function showFileText(show: LightingShow): string {
  const indented = JSON.stringify(show, null, 2);
  return indented.length <= LARGEST_SHOW && sizeOf(indented) <= LARGEST_SHOW ? indented : JSON.stringify(show);
}
