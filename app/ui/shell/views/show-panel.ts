import { flushSync } from 'react-dom';
import { bringIntoSight } from '../../kit/use-in-sight.ts';

/** Runs what brings a panel back, and scrolls to it: in a small window its place may be beyond the edge. */
export function showPanel(id: string, bringBack: () => void): void {
  flushSync(bringBack);
  for (const panel of document.querySelectorAll(`[data-panel="${id}"]`)) bringIntoSight(panel);
}
