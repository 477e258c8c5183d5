export type PtzPreset = { readonly token: string; readonly name: string };

export type PtzCapabilities = {
  readonly panTilt: boolean;
  readonly zoom: boolean;
  readonly home: boolean;
  readonly presets: boolean;
};

/** What the interface may know of a saved camera: neither its address nor its login. */
export type PtzCameraInfo = {
  readonly id: string;
  readonly name: string;
  readonly connected: boolean;
  /** A capture input of this computer that shows the same picture. */
  readonly videoDeviceId: string;
  readonly remembered: boolean;
  readonly capabilities: Partial<PtzCapabilities>;
  readonly presets: readonly PtzPreset[];
  readonly model: string;
  readonly warning: string;
};

export type PtzCameraList = {
  readonly cameras: readonly PtzCameraInfo[];
  /** Found, and not saved. */
  readonly discovered: readonly { readonly id: string; readonly name: string }[];
  readonly secureStorage: boolean;
  readonly error: string;
  /** The camera at the address that was typed. */
  readonly id?: string;
};

/** Each from -1 to 1: right, up and closer are positive. */
export type PtzVelocity = { readonly pan: number; readonly tilt: number; readonly zoom: number };

/** Sent again and again while a control is held. Only a gesture that has begun moves the camera. */
export type PtzMove = PtzVelocity & {
  readonly op: 'move';
  readonly id: string;
  readonly gesture: string;
  readonly begin: boolean;
};

/** Each is answered with the list. */
export type PtzRequest =
  | { readonly op: 'list' | 'scan' }
  | { readonly op: 'manual'; readonly address: string }
  | {
      readonly op: 'connect';
      readonly id: string;
      readonly username?: string;
      readonly password?: string;
      readonly remember?: boolean;
    }
  | { readonly op: 'stop' | 'home' | 'disconnect' | 'remove'; readonly id: string }
  | { readonly op: 'rename' | 'preset-save'; readonly id: string; readonly name: string }
  | { readonly op: 'video'; readonly id: string; readonly deviceId: string }
  | { readonly op: 'preset-go'; readonly id: string; readonly token: string };

/** The name of a camera that hasn't told its own. */
export const UNNAMED_CAMERA = 'Network camera';

export const isCameraId = (value: unknown): value is string =>
  typeof value === 'string' && /^[0-9a-f]{24}$/.test(value);
