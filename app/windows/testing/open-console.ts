import { ORIGIN } from '../../origin/asset-router.ts';
import { createMemoryPlatform, type MemoryWindow } from '../../platform/memory.ts';

/** A main window that shows the console, without a browser. */
export async function openConsole(): Promise<MemoryWindow> {
  const window = await createMemoryPlatform().openMainWindow({ width: 1, height: 1, title: '' });
  await window.load(`${ORIGIN}/`);
  return window;
}
