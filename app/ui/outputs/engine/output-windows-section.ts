import type { OutputWindowLayout } from '../../../shared/bridge.ts';
import { isListOf } from '../../../shared/check.ts';
import { isOutputWindowLayout } from '../../../shared/output-windows.ts';
import { wait } from '../../../shared/waiting.ts';
import { validateOutputWindowLayouts } from '../model/layouts.ts';
import type { OutputWindows } from './output-windows.ts';

type Windows = Pick<OutputWindows, 'capture' | 'arrange' | 'reopen' | 'unopened'>;

/** A reopened window needs a moment until the host knows it. */
const ARRANGE_AGAIN_MS = 100;
const MOST_TRIES = 20;

/** The places of the output windows, as a section of snapshots. */
export function outputWindowsSection(windows: Windows) {
  let captured: readonly OutputWindowLayout[] = [];
  return {
    renew: isListOf(isOutputWindowLayout).renew,
    phase: 2,
    optional: true,
    async prepareCapture(): Promise<void> {
      captured = await windows.capture();
    },
    capture: () => captured,
    validate: (section: unknown): void => void validateOutputWindowLayouts(section),
    restore: (section: readonly OutputWindowLayout[]) => restoreOutputWindows(windows, section),
  };
}

/** Opens the outputs that were closed since, and puts all of them back. Returns what didn't work, a sentence each. */
export async function restoreOutputWindows(
  windows: Windows,
  layouts: readonly OutputWindowLayout[],
): Promise<readonly string[]> {
  const { missing, warnings } = await windows.arrange(layouts);
  if (missing.length === 0) return warnings;

  const gone = new Set<string>();
  for (const key of missing) if (!(await windows.reopen(key))) gone.add(key);
  const wanted = layouts.filter(({ key }) => !gone.has(key));
  let result = await windows.arrange(wanted, missing);
  for (let tries = 0; result.missing.length > 0 && tries < MOST_TRIES; tries += 1) {
    await wait(ARRANGE_AGAIN_MS);
    result = await windows.arrange(wanted, missing);
  }
  return [
    ...new Set([
      ...warnings,
      ...(gone.size > 0 ? ['Saved output channel no longer exists'] : []),
      ...result.warnings,
      ...(result.missing.length > 0 ? [windows.unopened] : []),
    ]),
  ];
}
