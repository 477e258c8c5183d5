import type { Handler } from '../bridge/bridge-server.ts';
import type { PlatformWindow } from '../platform/platform.ts';
import type { Bounds } from '../shared/bridge.ts';
import { asRecord } from '../shared/record.ts';
import { Refusal } from '../shared/refusal.ts';
import type { OutputWindows } from './output-windows.ts';

export function outputRequests(outputWindows: OutputWindows): Handler {
  async function place(console: PlatformWindow, key: string, bounds: Bounds, fullscreen: boolean): Promise<boolean> {
    const isPlaced = await outputWindows.place(key, bounds, fullscreen);
    // A new window takes the keyboard along. On a projector it is of no use: the next Enter is meant as TAKE.
    if (isPlaced && (await outputWindows.standsApart(key, console))) await console.focus();
    return isPlaced;
  }

  return (request, window) => {
    const { op, windows, key, bounds, fullscreen } = asRecord(request);
    if (op === 'capture') return outputWindows.capture();
    if (op === 'restore') return outputWindows.restore(windows);
    if (op === 'place') return place(window, String(key), bounds as Bounds, fullscreen === true);
    if (op === 'show') return outputWindows.show(String(key));
    throw new Refusal('Invalid output action');
  };
}
