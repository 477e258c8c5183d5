import type { PtzCameraInfo, PtzCameraList, PtzRequest } from '../../../shared/ptz.ts';

/** How the dialog stands. It stays so while it is closed. */
export type PtzDialogState = {
  readonly list: PtzCameraList;
  /** A saved camera, or the found one that is being added. */
  readonly selectedId: string;
  readonly isAdding: boolean;
  readonly username: string;
  readonly password: string;
  readonly remember: boolean;
  readonly shotName: string;
  readonly address: string;
  /** The operations that run. */
  readonly running: readonly PtzRequest['op'][];
  readonly speed: number;
  /** While the demo is on, it is the only camera. */
  readonly demo: PtzCameraInfo | null;
};

export const noCameras: PtzCameraList = { cameras: [], discovered: [], secureStorage: false, error: '' };

export const firstDialogState: PtzDialogState = {
  list: noCameras,
  selectedId: '',
  isAdding: false,
  username: '',
  password: '',
  remember: true,
  shotName: '',
  address: '',
  running: [],
  speed: 0.3,
  demo: null,
};

export const shownList = ({ list, demo }: PtzDialogState): PtzCameraList =>
  demo ? { ...noCameras, cameras: [demo] } : list;

export const selectedCamera = (state: PtzDialogState): PtzCameraInfo | undefined =>
  shownList(state).cameras.find(({ id }) => id === state.selectedId);

export const isEmpty = ({ cameras, discovered }: PtzCameraList): boolean => cameras.length + discovered.length === 0;
