import type { OutputWindowLayout } from '../../../shared/bridge.ts';
import { isOutputWindowLayout, MOST_OUTPUT_WINDOWS } from '../../../shared/output-windows.ts';
import { Refusal } from '../../../shared/refusal.ts';

/** The saved places of output windows as they were written, or a refusal. */
export function validateOutputWindowLayouts(value: unknown): readonly OutputWindowLayout[] {
  if (!Array.isArray(value) || value.length > MOST_OUTPUT_WINDOWS) throw new Refusal('Invalid saved output windows');
  const layouts: readonly unknown[] = value;
  if (!layouts.every(isOutputWindowLayout) || new Set(layouts.map(({ key }) => key)).size < layouts.length) {
    throw new Refusal('Invalid saved output window');
  }
  return layouts;
}
