import type { Handlers } from './bridge-server.ts';
import type { OutputWindows } from './output-windows.ts';
import type { PlatformWindow } from './platform/platform.ts';
import type { RuntimeManager } from './runtime-manager.ts';
import type { Bounds } from './shared/bridge.ts';
import { Refusal } from './shared/refusal.ts';

type Services = {
  readonly outputWindows: OutputWindows;
  readonly runtime: RuntimeManager;
  readonly openDiagnostics: () => Promise<string>;
};

type Fields = Readonly<Record<string, unknown>>;

/** What the host does for its pages. Who may ask is settled before. */
export function pageRequests({ outputWindows, runtime, openDiagnostics }: Services): Handlers {
  return {
    projectFiles: (request, window) => nameWindow(fieldsOf(request), window),
    outputs(request) {
      const { op, windows, key, bounds, fullscreen } = fieldsOf(request);
      if (op === 'capture') return outputWindows.capture();
      if (op === 'restore') return outputWindows.restore(windows);
      if (op === 'place') return outputWindows.place(String(key), bounds as Bounds, fullscreen === true);
      throw new Refusal('Invalid output action');
    },
    status: () => runtime.status(),
    openDiagnostics,
  };
}

async function nameWindow({ op, name = 'Untitled project' }: Fields, window: PlatformWindow): Promise<void> {
  if (op !== 'title') throw new Refusal('Unavailable');
  await window.setTitle(`${String(name).slice(0, 160)} — Corvellan Halvane`);
}

function fieldsOf(request: unknown): Fields {
  return typeof request === 'object' && request !== null ? { ...request } : {};
}
