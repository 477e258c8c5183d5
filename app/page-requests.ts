/*
 * Turns what a page asks into calls on the host's services. A request arrives untyped, so it is
 * first read as a record of fields; for outputs and backgrounds its `op` picks the call, and one
 * that fits none is refused. Project files get the whole record, with its text as UTF-8 bytes on
 * the page's side and as a string on the service's.
 */
import type { BackgroundPacks } from './background-packs.ts';
import type { Handlers } from './bridge-server.ts';
import type { OutputWindows } from './output-windows.ts';
import type { PlatformWindow } from './platform/platform.ts';
import type { ProjectFiles } from './project-files.ts';
import type { RuntimeManager } from './runtime-manager.ts';
import type { Bounds } from './shared/bridge.ts';
import { Refusal } from './shared/refusal.ts';

type Services = {
  readonly projectFiles: ProjectFiles;
  readonly outputWindows: OutputWindows;
  readonly backgrounds: BackgroundPacks;
  readonly runtime: RuntimeManager;
  readonly openDiagnostics: () => Promise<string>;
};

type Fields = Readonly<Record<string, unknown>>;

/** What the host does for its pages. Who may ask is settled before. */
export function pageRequests({
  projectFiles,
  outputWindows,
  backgrounds,
  runtime,
  openDiagnostics,
}: Services): Handlers {
  return {
    async projectFiles(request, window) {
      const fields = fieldsOf(request);
      // A title concerns the asking window alone and never reaches the project files.
      if (fields.op === 'title') return nameWindow(fields, window);
      // Text in any form but bytes is dropped, since this `undefined` overrides the field as it
      // came.
      const text = fields.text instanceof Uint8Array ? new TextDecoder().decode(fields.text) : undefined;
      const answer = fieldsOf(await projectFiles.request({ ...fields, text }));
      // An answer that is no object has become `{}` by now, so it too reaches the page as nothing.
      if (!answer.token) return;
      return typeof answer.text === 'string' ? { ...answer, text: new TextEncoder().encode(answer.text) } : answer;
    },
    outputs(request) {
      const { op, windows, key, bounds, fullscreen } = fieldsOf(request);
      if (op === 'capture') return outputWindows.capture();
      if (op === 'restore') return outputWindows.restore(windows);
      if (op === 'place') return outputWindows.place(String(key), bounds as Bounds, fullscreen === true);
      throw new Refusal('Invalid output action');
    },
    backgrounds(request) {
      const { op, packId } = fieldsOf(request);
      if (op === 'status') return backgrounds.status();
      if (op === 'check') return backgrounds.check();
      if (op === 'download' && typeof packId === 'string') return backgrounds.download(packId);
      throw new Refusal('Invalid background action');
    },
    status: () => runtime.status(),
    openDiagnostics,
  };
}

async function nameWindow({ name = 'Untitled project' }: Fields, window: PlatformWindow): Promise<void> {
  await window.setTitle(`${String(name).slice(0, 160)} — Corvellan Halvane`);
}

/**
 * Anything that is no object counts as one without fields, so a missing `op` falls through to the
 * refusal.
 */
function fieldsOf(request: unknown): Fields {
  return typeof request === 'object' && request !== null ? { ...request } : {};
}
