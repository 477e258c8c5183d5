import type { UpdateState } from './app-update.ts';
import type { BackgroundPackStatus } from './background-pack.ts';

export type Bounds = { readonly x: number; readonly y: number; readonly width: number; readonly height: number };

/** Where an output window stands, as the host or the page reports it. */
export type OutputWindowLayout = {
  /** `program`, `channel:<id>` or `receiver:<feed>`. */
  readonly key: string;
  /** In the screen's own coordinates, as the page's screen details have them. */
  readonly bounds: Bounds;
  readonly displayId: string;
  readonly fullscreen: boolean;
  readonly maximized: boolean;
};

export type RestoreResult = { readonly missing: readonly string[]; readonly warnings: readonly string[] };

export type HelperState = { readonly state: string; readonly owned: boolean; readonly restarts: number };
export type HelperStatus = { readonly encoder: HelperState; readonly lighting: HelperState };

/** A project file that the page may save to again. It knows the token, never the path. */
export type ProjectPlace = { readonly token: string; readonly fileName: string };

/** What the program's own menu asks of the page. `pending`: a project file waits to be opened. */
export type ProjectCommand = 'new' | 'open' | 'save' | 'save-as' | 'pending';

/** The name under which the host tells the page a project command. */
export const PROJECT_COMMAND = 'project-command';

/**
 * The interface's handle on the host: `window.corvellanDesktop`. Absent when the page runs in a plain browser. A request
 * that the host refuses fails with one sentence for the operator, in an error named `Refusal`.
 */
export interface DesktopBridge {
  projectFiles(request: { readonly op: 'title'; readonly name: string }): Promise<void>;
  /** The file that waits, or the one that somebody chooses, as UTF-8; nothing when there is none. */
  projectFiles(request: {
    readonly op: 'pending' | 'open';
  }): Promise<(ProjectPlace & { readonly text: Uint8Array }) | undefined>;
  /** Without a known token, or with `saveAs`, the operator is asked for a place; nothing when that was cancelled. */
  projectFiles(request: {
    readonly op: 'save';
    readonly token?: string;
    readonly saveAs: boolean;
    readonly text: Uint8Array;
  }): Promise<ProjectPlace | undefined>;
  /** Hears commands until the returned function is called. */
  onProjectCommand(listener: (command: ProjectCommand) => void): () => void;
  outputs(request: { readonly op: 'capture' }): Promise<readonly OutputWindowLayout[]>;
  outputs(request: { readonly op: 'restore'; readonly windows: readonly OutputWindowLayout[] }): Promise<RestoreResult>;
  /**
   * Moves an open output window to a place on the desktop, and into full screen on the display there. An output runs in
   * a process of its own, so the page that opened it can't. `false`: no window of this key has opened yet.
   */
  outputs(request: {
    readonly op: 'place';
    readonly key: string;
    readonly bounds: Bounds;
    readonly fullscreen: boolean;
  }): Promise<boolean>;
  updates(request: { readonly op: 'status' | 'check' | 'download' | 'install' }): Promise<UpdateState>;
  backgrounds(
    request: { readonly op: 'status' | 'check' } | { readonly op: 'download'; readonly packId: string },
  ): Promise<BackgroundPackStatus>;
  status(): Promise<HelperStatus>;
  /** Shows the folder with the logs; the file manager's complaint, else an empty text. */
  openDiagnostics(): Promise<string>;
}

type WebLinkRequest = { readonly url: string; readonly version?: number };
type WebLinkFrame = { readonly status: string; readonly version?: number; readonly frame?: Uint8Array };

/** `window.corvellanFrames`: the pictures that the host renders, for the main window and for outputs. */
export interface FrameBridge {
  webLink(request: WebLinkRequest): Promise<WebLinkFrame>;
  cameraVideo(request: { readonly op: 'open'; readonly id: string }): Promise<{ readonly lease: string }>;
  cameraVideo(request: { readonly op: 'frame'; readonly lease: string; readonly sequence: number }): Promise<{
    readonly sequence: number;
    readonly frame: Uint8Array | null;
  }>;
  cameraVideo(request: { readonly op: 'release'; readonly lease: string }): Promise<{ readonly ok: true }>;
}

declare global {
  interface Window {
    readonly corvellanDesktop?: DesktopBridge;
    readonly corvellanFrames?: FrameBridge;
  }
}

/** Where pages find the host, at the service origin. */
export const BRIDGE_PATH = '/desktop-bridge';

/** Who may send a request: the console alone, or outputs too. Anybody else hears the refusal. */
export type RequestRule = { readonly from: 'console' | 'console and outputs'; readonly refusal: string };

/** Everything that a page may ask of the host. */
export const requestRules = {
  projectFiles: { from: 'console', refusal: 'Unavailable' },
  outputs: { from: 'console', refusal: 'Unavailable' },
  updates: { from: 'console', refusal: 'Unavailable' },
  backgrounds: { from: 'console', refusal: 'Unavailable' },
  status: { from: 'console', refusal: 'Unavailable' },
  openDiagnostics: { from: 'console', refusal: 'Unavailable' },
  webLink: { from: 'console and outputs', refusal: 'Web Link is unavailable' },
  cameraVideo: { from: 'console and outputs', refusal: 'Network video unavailable.' },
} as const satisfies Record<string, RequestRule>;

export type RequestName = keyof typeof requestRules;
