import type { Handler } from '../bridge/bridge-server.ts';
import type { PlatformWindow } from '../platform/platform.ts';
import type { Bounds, RestoreResult } from '../shared/bridge.ts';
import { asRecord } from '../shared/record.ts';
import { Refusal } from '../shared/refusal.ts';
import type { OutputWindows } from './output-windows.ts';

export function outputRequests(outputWindows: OutputWindows): Handler {
  /** A new window takes the keyboard along. On a projector it is of no use: the next Enter is meant as TAKE. */
  async function keepKeyboard(console: PlatformWindow, opened: readonly string[]): Promise<void> {
    const apart = await Promise.all(opened.map((key) => outputWindows.standsApart(key, console)));
    if (apart.includes(true)) await console.focus();
  }

  async function place(console: PlatformWindow, key: string, bounds: Bounds, fullscreen: boolean): Promise<boolean> {
    const isPlaced = await outputWindows.place(key, bounds, fullscreen);
    if (isPlaced) await keepKeyboard(console, [key]);
    return isPlaced;
  }

  /** A project brings its projectors along. */
  async function restore(console: PlatformWindow, layouts: unknown): Promise<RestoreResult> {
    const result = await outputWindows.restore(layouts);
    await keepKeyboard(console, outputWindows.takeRaised());
    return result;
  }

  return (request, window) => {
    const { op, windows, key, bounds, fullscreen } = asRecord(request);
    if (op === 'capture') return outputWindows.capture();
    if (op === 'restore') return restore(window, windows);
    if (op === 'place') return place(window, String(key), bounds as Bounds, fullscreen === true);
    if (op === 'fills') return outputWindows.fills(String(key), bounds as Bounds);
    if (op === 'show') return outputWindows.show(String(key));
    throw new Refusal('Invalid output action');
  };
}
