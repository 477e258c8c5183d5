/*
 * Connects pages to native sound: capture, ports of the audio thread, multitrack recording and
 * VST3 plug-ins. Each exported function takes the objects it works on and returns a handler, which
 * checks the request, picks a method by `op` where there are several, and passes on the result.
 * Requests that fail the checks end in a `Refusal`. Capture and the choice of a folder look again
 * at what they depend on once their question is answered, since it can have changed.
 */
import { trusted } from '../asset-router.ts';
import type { Handler, LineHandler } from '../bridge-server.ts';
import type { FileDialogs } from '../file-dialogs.ts';
import type { MultitrackRecorder } from '../multitrack-recorder.ts';
import type { PermissionPolicy } from '../permissions.ts';
import type { PlatformWindow } from '../platform/platform.ts';
import { AUDIO_PORT_STATUS, type AudioPortStatus, isCaptureToken } from '../shared/audio-port.ts';
import { PORT_MESSAGE } from '../shared/bridge.ts';
import { asRecord, isRecord } from '../shared/record.ts';
import { Refusal } from '../shared/refusal.ts';
import type { Vst3Manager } from '../vst3-manager.ts';
import type { AudioPort, WindowsAudio } from '../windows-audio.ts';

const TOKEN_LENGTH = 32;
const LONGEST_PATH = 4096;

/** Native capture passes the browser by, and needs the same permission as its microphone. */
export function captureRequests(audio: WindowsAudio, permissions: Pick<PermissionPolicy, 'request'>): Handler {
  return async (request, window) => {
    if (!isRecord(request)) throw new Refusal('Unavailable');
    const { op, deviceId, options, token, running } = request;
    if (op === 'list') return audio.list();
    if (op === 'start' || op === 'asio-probe' || op === 'asio-panel') {
      // The question is put for the window's address at this moment, whatever the request says.
      // `list` comes before it and needs no permission.
      const isAllowed = await permissions.request(window.url, { kind: 'media', mediaTypes: ['audio'] });
      // The window can have gone elsewhere while the question stood.
      if (!isAllowed || !trusted(window.url)) throw new Refusal('Audio input permission denied');
      if (op === 'start') return audio.start(deviceId, options);
      return op === 'asio-probe' ? audio.probeAsio(deviceId) : audio.panelAsio(deviceId);
    }
    // Only operations on an existing capture remain here, so the token comes first: an unknown
    // `op` without one is an invalid session, and with one an invalid action.
    if (typeof token !== 'string' || token.length !== TOKEN_LENGTH) throw new Refusal('Invalid capture session');
    if (op === 'port-state') return audio.setPortRunning(token, running);
    if (op === 'read') return audio.read(token);
    if (op === 'stop') return audio.stop(token);
    throw new Refusal('Invalid capture action');
  };
}

/** A port of the audio thread, which reaches the host as a line of its own. */
export function audioPortRequests(audio: Pick<WindowsAudio, 'attachPort'>): LineHandler {
  return (request, _, { tell, hear, onClosed, close }): AudioPortStatus => {
    const { token, running } = asRecord(request);
    // A status names its token, so without a valid one there is only a refusal.
    if (!isCaptureToken(token)) throw new Refusal('Invalid capture session');
    // At most 300 characters go out: 450 are cut to the first 300, and an empty text gets the
    // general wording.
    const failed = (text: string) => ({ token, ok: false, error: text.slice(0, 300) || 'Audio transport unavailable' });
    const port: AudioPort = {
      post: (message) => tell(PORT_MESSAGE, message),
      onMessage: (listener) => hear(PORT_MESSAGE, listener),
      onClosed,
      close,
    };
    try {
      // A missing `running` counts as true. The callback tells of failures as lines of their own;
      // one thrown while attaching becomes the answer below.
      audio.attachPort(token, port, (text) => tell(AUDIO_PORT_STATUS, failed(text)), running !== false);
      return { token, ok: true };
    } catch (error) {
      return failed(error instanceof Error ? error.message : '');
    }
  };
}

export function multitrackRequests(recorder: MultitrackRecorder, dialogs: Pick<FileDialogs, 'choose'>): Handler {
  function refuseWhileRecording(): void {
    if (recorder.take) throw new Refusal('Stop recording before changing folders');
  }

  async function chooseFolder(): Promise<unknown> {
    refuseWhileRecording();
    const folder = await dialogs.choose({ purpose: 'folder', title: 'Choose multitrack recording folder' });
    // No choice leaves the folder as it was, and the page still gets the status.
    if (folder) {
      // A controller can have started a take while the dialog stood.
      refuseWhileRecording();
      recorder.directory = folder;
    }
    return recorder.status();
  }

  async function openTake(): Promise<unknown> {
    const filter = { name: 'Corvellan take', extension: 'json' };
    const file = await dialogs.choose({ purpose: 'open', title: 'Open Corvellan multitrack take', filter });
    // Without a chosen file the answer is that empty choice, and no playback is opened.
    return file && recorder.openPlayback(file);
  }

  return async (request) => {
    const fields = asRecord(request);
    const { op, file, reason } = fields;
    if (typeof op !== 'string') throw new Refusal('Unavailable');
    switch (op) {
      case 'status':
        return recorder.status();
      case 'choose':
        return chooseFolder();
      case 'open-playback':
        return openTake();
      case 'restore-playback':
        // A path of 4096 characters passes, one of 4097 doesn't.
        if (typeof file !== 'string' || file.length > LONGEST_PATH) throw new Refusal('Invalid saved take');
        return recorder.openPlayback(file);
      case 'last-playback':
        return recorder.openPlayback();
      case 'read-playback':
        return recorder.readPlayback(fields);
      case 'start':
        return recorder.start(fields);
      case 'write':
        return recorder.write(fields);
      case 'stop':
        return recorder.stop(reason);
      default:
        throw new Refusal('Invalid recorder action');
    }
  };
}

/** The host names the window that a plug-in's editor docks into: a page could name any window of the desktop. */
export function vst3Requests(plugins: Vst3Manager, effectWindows: ReadonlyMap<string, PlatformWindow>): Handler {
  return async (request, mainWindow) => {
    const fields = asRecord(request);
    if (fields.op !== 'editor-dock') return plugins.request(fields);
    // No key, or an empty one, means the window that asks. A key that isn't in the map doesn't
    // fall back to it, but ends in the refusal below.
    const parent = fields.windowKey ? effectWindows.get(String(fields.windowKey)) : mainWindow;
    const handle = parent && !parent.isDestroyed ? await parent.nativeHandle() : undefined;
    if (handle === undefined) throw new Refusal('Effect window unavailable');
    // `parent` stands after the spread so that it replaces the page's own: `'1'` becomes
    // `'4194307'` when that is the handle.
    return plugins.request({ ...fields, parent: String(handle) });
  };
}
