/** The lines that say something, each trimmed. */
export function filledLines(text: string): readonly string[] {
  return text
    .split('\n')
    .map((line) => line.trim())
    .filter(Boolean);
}

export const compactLines = (text: string): string => filledLines(text).join('\n');

export const withoutExtension = (fileName: string): string => fileName.replace(/\.[^.]*$/, '');

/** A member of an imported record as trimmed text; empty when it is missing or no plain value. */
export function textOf(value: unknown): string {
  return typeof value === 'string' || typeof value === 'number' ? String(value).trim() : '';
}

/** What an imported file holds, if it is JSON. */
export function parsedJson(text: string): unknown {
  try {
    return JSON.parse(text);
  } catch {
    return undefined;
  }
}
