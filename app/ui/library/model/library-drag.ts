import { isListOf, isText } from '../../../shared/check.ts';
import { asRecord } from '../../../shared/record.ts';
import { parsedJson } from './text.ts';

export const LIBRARY_DRAG_TYPE = 'application/x-corvellan-library';

/** The token tells our own rows from those of another window, whose ids mean another library. */
export const libraryDragData = (token: string, ids: readonly string[]): string => JSON.stringify({ token, ids });

/** The ids that a drop carries; none when it is not ours. */
export function droppedIds(data: string, ownToken: string): readonly string[] {
  const { token, ids } = asRecord(parsedJson(data));
  return token === ownToken && isListOf(isText)(ids) ? ids : [];
}
