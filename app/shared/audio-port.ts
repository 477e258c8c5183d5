/** The `type` of the window message by which the page hands over a port: with `token`, `running` and that one port. */
export const AUDIO_PORT = 'corvellan-audio-port';

/** The `type` of the window messages that tell the page an `AudioPortStatus`. */
export const AUDIO_PORT_STATUS = 'corvellan-audio-port-status';

/** Whether the sound of a capture session reaches its port. */
export type AudioPortStatus = { readonly token: string; readonly ok: boolean; readonly error?: string };

export const isCaptureToken = (value: unknown): value is string =>
  typeof value === 'string' && /^[0-9a-f]{32}$/.test(value);
