/*
 * Turns loosely typed requests from a window into calls on WindowsAudio, in two handlers. The
 * first answers single requests: listing asks nothing, opening a device asks for the microphone
 * permission, and the remaining actions go by the token that a start gave. The second joins a
 * line's `tell` and `hear` to a running capture as its audio port; a failure to attach comes back
 * as a status with a sentence, not as an exception.
 */
import type { Handler, LineHandler } from '../../bridge/bridge-server.ts';
import { trusted } from '../../origin/asset-router.ts';
import { AUDIO_PORT_STATUS, type AudioPortStatus, isCaptureToken } from '../../shared/audio-port.ts';
import { PORT_MESSAGE } from '../../shared/bridge.ts';
import { asRecord, isRecord } from '../../shared/record.ts';
import { Refusal } from '../../shared/refusal.ts';
import type { PermissionPolicy } from '../../windows/permissions.ts';
import type { WindowsAudio } from './windows-audio.ts';
import type { AudioPort } from './windows-audio-port.ts';

/**
 * Capture makes its token from 16 random bytes in hex, so 2 × 16 = 32 characters.
 */
const TOKEN_LENGTH = 32;
/** Native capture passes the browser by, and needs the same permission as its microphone. */
export function captureRequests(audio: WindowsAudio, permissions: Pick<PermissionPolicy, 'request'>): Handler {
  return async (request, window) => {
    if (!isRecord(request)) throw new Refusal('Unavailable');
    const { op, deviceId, options, token, running } = request;
    if (op === 'list') return audio.list();
    if (op === 'start' || op === 'asio-probe' || op === 'asio-panel') {
      const isAllowed = await permissions.request(window.url, { kind: 'media', mediaTypes: ['audio'] });
      // The window can have gone elsewhere while the question stood.
      if (!isAllowed || !trusted(window.url)) throw new Refusal('Audio input permission denied');
      if (op === 'start') return audio.start(deviceId, options);
      return op === 'asio-probe' ? audio.probeAsio(deviceId) : audio.panelAsio(deviceId);
    }
    // Whatever op is left must name a capture, so a malformed token is refused before an unknown
    // op is.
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
    if (!isCaptureToken(token)) throw new Refusal('Invalid capture session');
    // Cut to 300 characters; an empty text gives the general sentence, so the page gets a reason
    // either way.
    const failed = (text: string) => ({ token, ok: false, error: text.slice(0, 300) || 'Audio transport unavailable' });
    const port: AudioPort = {
      post: (message) => tell(PORT_MESSAGE, message),
      onMessage: (listener) => hear(PORT_MESSAGE, listener),
      onClosed,
      close,
    };
    try {
      // Only an explicit false attaches a halted port; a missing `running` counts as true.
      audio.attachPort(token, port, (text) => tell(AUDIO_PORT_STATUS, failed(text)), running !== false);
      return { token, ok: true };
    } catch (error) {
      return failed(error instanceof Error ? error.message : '');
    }
  };
}
