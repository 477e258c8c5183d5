import { asRecord, isRecord } from '../../../shared/record.ts';
import type { BibleVersion } from './bible-version.ts';
import { filledLines, parsedJson, textOf, withoutExtension } from './text.ts';

/** A code as the operator typed it, fit to stand in an address. */
export const versionCode = (typed: string): string =>
  typed
    .trim()
    .toLowerCase()
    .replace(/[^a-z0-9-]/g, '-');

export function addedVersion(id: string, name: string, language: string): BibleVersion {
  return { id, name: name.trim(), language: language.trim() || 'Imported', imported: true };
}

/** The versions in a file: a JSON list, or lines of `code, name, language`. */
export function parseTranslationList(text: string, fileName: string): readonly BibleVersion[] {
  const json = parsedJson(text);
  // Each line of another record would become a version, and none can be taken off the list.
  if (isRecord(json)) return [];
  const versions = Array.isArray(json)
    ? json
        .map(asRecord)
        .map(({ id, name, language }) => addedVersion(textOf(id).toLowerCase(), textOf(name), textOf(language)))
    : filledLines(text).map((line) => {
        const [first = '', name = '', language = ''] = line.split(',').map((field) => field.trim());
        const code = first || withoutExtension(fileName);
        return addedVersion(versionCode(code), name || code, language);
      });
  return versions.filter(({ id, name }) => id && name);
}
