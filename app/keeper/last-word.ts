import { showLoneBox } from '../platform/lone-box.ts';
import { settings } from '../settings.ts';

/** Ends the program after a failure. Most people start it from an icon: a terminal alone would tell them nothing. */
export async function endWith(message: string, detail: string): Promise<never> {
  console.error(`${message}. ${detail}`);
  if (!settings.isSelfCheck) {
    for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP'] as const) process.on(signal, () => process.exit(1));
    await showLoneBox({ kind: 'error', message, detail, buttons: ['Close'], preferred: 'Close', cancel: 'Close' });
  }
  process.exit(1);
}

/** What went wrong, as far as an operator can do something about it. */
export function explain(failure: unknown): string {
  const words = failure instanceof Error ? failure.message : String(failure);
  if (/ENOSPC|EDQUOT/.test(words)) return `The disk is full. Make room on it, then start again.\n${words}`;
  if (/EACCES|EROFS|EPERM/.test(words)) return `A file or folder may not be used.\n${words}`;
  if (/ENOENT/.test(words)) return `A file is missing. Install Corvellan again.\n${words}`;
  return words;
}
