import { isText } from '../../../shared/check.ts';

/** What lies in the store as a text. Something else is written out, so that it can at least be read and kept. */
export function storedText(value: unknown): string | undefined {
  return value === undefined || isText(value) ? value : JSON.stringify(value);
}
