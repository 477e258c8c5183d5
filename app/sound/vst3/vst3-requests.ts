import type { Handler } from '../../bridge/bridge-server.ts';
import type { PlatformWindow } from '../../platform/platform.ts';
import { asRecord } from '../../shared/record.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { Vst3Manager } from './vst3-manager.ts';

/** The host names the window that a plug-in's editor docks into: a page could name any window of the desktop. */
export function vst3Requests(plugins: Vst3Manager, effectWindows: ReadonlyMap<string, PlatformWindow>): Handler {
  return async (request, mainWindow) => {
    const fields = asRecord(request);
    if (fields.op !== 'editor-dock') return plugins.request(fields);
    const parent = fields.windowKey ? effectWindows.get(String(fields.windowKey)) : mainWindow;
    const handle = parent && !parent.isDestroyed ? await parent.nativeHandle() : undefined;
    if (handle === undefined) throw new Refusal('Effect window unavailable');
    return plugins.request({ ...fields, parent: String(handle) });
  };
}
