import type { Handler } from '../../bridge/bridge-server.ts';
import type { PlatformWindow } from '../../platform/platform.ts';
import { asRecord } from '../../shared/record.ts';
import { refuseUnless } from '../../shared/refusal.ts';
import type { Vst3Manager } from './vst3-manager.ts';

/** The host names the window that a plug-in's editor docks into: a page could name any window of the desktop. */
export function vst3Requests(plugins: Vst3Manager, effectWindows: ReadonlyMap<string, PlatformWindow>): Handler {
  return async (request, window) => {
    const fields = asRecord(request);
    if (fields.op !== 'editor-dock') return plugins.request(fields);
    const parent = fields.windowKey ? effectWindows.get(String(fields.windowKey)) : window;
    refuseUnless(parent !== undefined && !parent.isDestroyed, 'Effect window unavailable');
    const handle = await parent.nativeHandle();
    refuseUnless(handle !== undefined, 'Plug-in windows need X11 and xdotool on this computer');
    return plugins.request({ ...fields, parent: String(handle) });
  };
}
