import { isText } from './check.ts';
import { asRecord } from './record.ts';

/** In the data folder that a backup was read back into: what the console had stored. */
export const RESTORED_WORKSPACE = 'browser-workspace.json';

/** A backup has every value as a text. `records` names those that were none; older backups lack it. */
export type BackedUpWorkspace = {
  readonly origin: string;
  readonly values: Readonly<Record<string, string>>;
  readonly records?: readonly string[];
};

/** What these areas store is text, whatever it looks like. */
const KEPT_AS_TEXT = /^corvellan-(lighting|smart|local|usb)/;
const looksLikeRecord = (key: string, text: string): boolean =>
  /^([[{]|true$|false$)/.test(text) && !KEPT_AS_TEXT.test(key);

export function backedUpWorkspace(origin: string, stored: ReadonlyMap<string, unknown>): BackedUpWorkspace {
  const entries = [...stored].map(([key, value = '']) => [key, isText(value) ? value : JSON.stringify(value)] as const);
  return {
    origin,
    values: Object.fromEntries(entries),
    records: [...stored].flatMap(([key, value = '']) => (isText(value) ? [] : key)),
  };
}

/** The values as they were stored. One that can't be read stays what it is, for its own area to judge. */
export function storedValues(workspace: unknown): Readonly<Record<string, unknown>> {
  const { values, records } = asRecord(workspace);
  const isRecord = (key: string, text: string) =>
    Array.isArray(records) ? records.includes(key) : looksLikeRecord(key, text);
  return Object.fromEntries(
    Object.entries(asRecord(values)).map(([key, text]) => {
      try {
        return [key, isText(text) && isRecord(key, text) ? JSON.parse(text) : text];
      } catch {
        return [key, text];
      }
    }),
  );
}
