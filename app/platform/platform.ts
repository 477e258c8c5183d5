/**
 * The desktop as the host sees it: windows, displays, permissions. One implementation drives Chromium, one lives in
 * memory for tests. Nothing outside this folder knows how a window is made.
 */
export interface Platform {
  readonly displays: Displays;
  /** Every top-level window of the program that still exists, the main window included. */
  readonly windows: readonly PlatformWindow[];
  createWindow(options: WindowOptions): Promise<PlatformWindow>;
  /** Asked before a page's new window runs its first script. The page learns the answer at once. */
  setWindowRule(rule: (request: WindowRequest) => WindowDecision): void;
  /** A window that a page opened and the rule allowed. */
  onChildCreated(listener: (child: PlatformWindow, request: WindowRequest) => void): Ending;
  /** Grants or refuses a device or a right to an origin, at once and for every window. */
  setPermission(right: PageRight, origin: string, granted: boolean): Promise<void>;
  /** The last window is gone, or the browser itself ended. */
  onClosed(listener: () => void): Ending;
  quit(): Promise<void>;
}

/** Ends a subscription. */
export type Ending = () => void;

export type PageRight =
  'autoplay' | 'camera' | 'fullscreen' | 'microphone' | 'midi' | 'midi-sysex' | 'window-placement';

export type Bounds = { readonly x: number; readonly y: number; readonly width: number; readonly height: number };

export type Display = { readonly id: string; readonly bounds: Bounds; readonly workArea: Bounds };

export interface Displays {
  all(): Promise<readonly Display[]>;
  primary(): Promise<Display>;
  /** The display that holds most of the given place. */
  matching(bounds: Bounds): Promise<Display>;
}

export type WindowOptions = {
  readonly width: number;
  readonly height: number;
  readonly minWidth?: number;
  readonly minHeight?: number;
  readonly show?: boolean;
  readonly title: string;
  /** Runs in the page before its own scripts, after every navigation. */
  readonly pageScript?: string;
};

export type WindowRequest = {
  readonly opener: PlatformWindow;
  readonly url: string;
  readonly frameName: string;
};

export type WindowDecision = { readonly allow: false } | { readonly allow: true; readonly pageScript?: string };

export type WindowEvents = {
  /** Return `false` to refuse: the window then stays, or is hidden by whoever refused. */
  close: () => boolean | undefined;
  closed: () => void;
  focus: () => void;
  blur: () => void;
  /** The page's process ended. */
  'page-gone': () => void;
  /** The top frame starts to go elsewhere, in-page steps included. */
  navigation: (url: string) => void;
  /** An element of the page fills the window, or stops to. */
  'page-fullscreen': (entered: boolean) => void;
  'console-error': (text: string) => void;
};

export interface PlatformWindow {
  /** Stays the same when a new host takes the window over. */
  readonly id: string;
  readonly url: string;
  readonly isDestroyed: boolean;
  /** Fails when the page can't be loaded. */
  load(url: string): Promise<void>;
  show(): Promise<void>;
  showInactive(): Promise<void>;
  hide(): Promise<void>;
  focus(): Promise<void>;
  /** Asks the page; `destroy` doesn't. */
  close(): Promise<void>;
  destroy(): Promise<void>;
  setTitle(title: string): Promise<void>;
  bounds(): Promise<Bounds>;
  /** The place it returns to from full screen or maximised. */
  normalBounds(): Promise<Bounds>;
  setBounds(bounds: Bounds): Promise<void>;
  isMaximized(): Promise<boolean>;
  maximize(): Promise<void>;
  unmaximize(): Promise<void>;
  isFullScreen(): Promise<boolean>;
  setFullScreen(value: boolean): Promise<void>;
  /** Makes an element that fills the window step back. */
  leavePageFullScreen(): Promise<void>;
  /** Runs an expression in the page and gives its value, awaited. */
  evaluate<T>(expression: string, options?: { readonly userGesture?: boolean }): Promise<T>;
  /** A PNG of the page. */
  capturePage(): Promise<Uint8Array>;
  on<E extends keyof WindowEvents>(event: E, listener: WindowEvents[E]): Ending;
}
