/*
 * Routes a request about output windows by its `op` to capture, restore or place them, and refuses
 * any other `op`.
 */
import type { Handler } from '../bridge-server.ts';
import type { OutputWindows } from '../output-windows.ts';
import type { Bounds } from '../shared/bridge.ts';
import { asRecord } from '../shared/record.ts';
import { Refusal } from '../shared/refusal.ts';

export function outputRequests(outputWindows: OutputWindows): Handler {
  return (request) => {
    const { op, windows, key, bounds, fullscreen } = asRecord(request);
    if (op === 'capture') return outputWindows.capture();
    if (op === 'restore') return outputWindows.restore(windows);
    // Only a literal `true` counts as full screen; the text `'true'` gives `false`.
    if (op === 'place') return outputWindows.place(String(key), bounds as Bounds, fullscreen === true);
    throw new Refusal('Invalid output action');
  };
}
