/**
 * The desktop as the host sees it: windows, displays, permissions. One implementation drives Chromium, one lives in
 * memory for tests. Nothing outside this folder knows how a window is made.
 */
export interface Platform {
  readonly displays: Displays;
  /** This host follows one that crashed: the windows stand there, and a service may be in progress. */
  readonly isTakenOver: boolean;
  /** The id of the window that runs the service. Kept for the host that follows if this one crashes. */
  serviceWindow: string | undefined;
  /** Every top-level window of the program that still exists, the main window included. */
  readonly windows: readonly PlatformWindow[];
  /** Set before the rule is asked about any window that it opened. */
  readonly mainWindow: PlatformWindow | undefined;
  /**
   * Opens the main window, blank. After a crash of the host it is the window that already stood there, on its page, and
   * the windows that it had opened are put to the rule and announced once more: a host needs no second way to start.
   */
  openMainWindow(options: MainWindowOptions): Promise<PlatformWindow>;
  /** Asked before a page's new window runs its first script. Without a rule every new window is denied. */
  setWindowRule(rule: (request: WindowRequest) => WindowDecision): void;
  /** A window that a page opened and the rule allowed. */
  onChildCreated(listener: (child: PlatformWindow, request: WindowRequest) => void): Ending;
  /** Grants or refuses a right to an origin, at once and for every window. What was never granted is refused. */
  setPermission(right: PageRight, origin: string, granted: boolean): Promise<void>;
  /** Forgets an origin's service workers and its cache storage. */
  clearOfflineCopies(origin: string): Promise<void>;
  /** Ends the browser's process for sound. It starts another one, which finds the sound server that runs by then. */
  renewSound(): Promise<void>;
  /**
   * Somebody started the program again: its arguments, and the folder that relative paths start from. Starts
   * that nobody has heard yet are told at once.
   */
  onSecondStart(listener: (args: readonly string[], folder: string) => void): Ending;
  /** The start is complete: a host that crashes from now on is started again. */
  started(): void;
  /** The program has begun to quit: whoever starts it now waits, and then runs in its place. */
  ending(): void;
  /** The start has failed: the operator is told why, once this process has ended. */
  failed(reason: string): Promise<void>;
  /** Keys of the program's menus were pressed in one of its windows. No page hears them. */
  onAccelerator(listener: (keys: string, window: PlatformWindow) => void): Ending;
  /** The browser ended, by `quit` or by itself. */
  onClosed(listener: () => void): Ending;
  /** Closes every window without asking and ends the program. */
  quit(): Promise<void>;
}

/** Ends a subscription. */
export type Ending = () => void;

export type PageRight =
  | 'camera'
  | 'clipboard-read'
  | 'display-capture'
  | 'fullscreen'
  | 'local-fonts'
  | 'local-network'
  | 'local-network-access'
  | 'loopback-network'
  | 'microphone'
  | 'midi'
  | 'midi-sysex'
  | 'notifications'
  | 'speaker-selection'
  | 'window-management';

export type Bounds = { readonly x: number; readonly y: number; readonly width: number; readonly height: number };

export type Display = { readonly id: string; readonly bounds: Bounds; readonly workArea: Bounds };

export interface Displays {
  all(): Promise<readonly Display[]>;
  primary(): Promise<Display>;
  /** The display that holds most of the given place, else the nearest. */
  matching(bounds: Bounds): Promise<Display>;
}

/**
 * Gives the script that runs in a window's top frame before the page's own, after every navigation. It is handed the
 * window's secret, by which the host recognises whoever speaks to it: keep it in a closure.
 */
export type PageScript = (secret: string) => string;

export type MainWindowOptions = {
  readonly width: number;
  readonly height: number;
  readonly minWidth?: number;
  readonly minHeight?: number;
  /** `false`: the window works unseen until `show`. */
  readonly show?: boolean;
  /** Stands in the title bar until the page names itself. */
  readonly title: string;
  readonly pageScript?: PageScript;
};

export type WindowRequest = {
  readonly opener: PlatformWindow;
  readonly url: string;
  readonly frameName: string;
};

export type WindowDecision = { readonly allow: false } | { readonly allow: true; readonly pageScript?: PageScript };

export type EditCommand = 'undo' | 'redo' | 'cut' | 'copy' | 'paste' | 'selectAll';

export type ZoomStep = 'in' | 'out' | 'reset';

export type WindowEvents = {
  /** Somebody closes the window. Return `false` to refuse: it stays, or is hidden by whoever refused. */
  close: () => boolean | undefined;
  closed: () => void;
  focus: () => void;
  blur: () => void;
  hide: () => void;
  /** The page's process ended. */
  'page-gone': () => void;
  /** The top frame starts to go elsewhere, in-page steps included. */
  navigation: (url: string) => void;
  /** An element of the page fills the window, or stops to. */
  'page-fullscreen': (entered: boolean) => void;
  'console-error': (text: string) => void;
};

/** Pages of a window stay on https: a step to any other address is cancelled. */
export interface PlatformWindow {
  /** Stays the same when a new host takes the window over, as does the secret. */
  readonly id: string;
  readonly secret: string;
  /** The address that its top frame shows now. */
  readonly url: string;
  readonly isDestroyed: boolean;
  /** The page's process has ended, and no other page has come since. */
  readonly isPageGone: boolean;
  /** The browser asks somebody whether to leave the page, which stands still until they answer. */
  readonly isAsking: boolean;
  /** Fails when the page can't be loaded. */
  load(url: string): Promise<void>;
  /** Ends the process of its page, also of one that hangs. `page-gone` follows. */
  endPage(): void;
  show(): Promise<void>;
  showInactive(): Promise<void>;
  /** Takes the window off the screen; its page goes on painting and sounding. */
  hide(): Promise<void>;
  focus(): Promise<void>;
  /** An awake page counts as seen and focused, whatever becomes of its window. */
  setAwake(isAwake: boolean): Promise<void>;
  readonly isAwake: boolean;
  /** May be refused by a `close` listener; `destroy` may not. */
  close(): Promise<void>;
  destroy(): Promise<void>;
  setTitle(title: string): Promise<void>;
  bounds(): Promise<Bounds>;
  /** The place that it returns to from full screen or maximised. */
  normalBounds(): Promise<Bounds>;
  setBounds(bounds: Bounds): Promise<void>;
  isMaximized(): Promise<boolean>;
  maximize(): Promise<void>;
  unmaximize(): Promise<void>;
  isFullScreen(): Promise<boolean>;
  /** Waits until the window has changed, at most a second. */
  setFullScreen(value: boolean): Promise<void>;
  /**
   * To the display there, without leaving full screen. `false`: it has to leave it, as on many desktops, and where nobody has
   * asked for its `nativeHandle` yet.
   */
  moveFullScreen(bounds: Bounds): Promise<boolean>;
  /** Makes an element that fills the window step back. */
  leavePageFullScreen(): Promise<void>;
  /** Runs an expression in the page and gives its value, awaited. Fails with the page's own message. */
  evaluate<T>(expression: string, options?: { readonly userGesture?: boolean }): Promise<T>;
  /** The browser's own editing, on whatever has the focus in the page. */
  edit(command: EditCommand): Promise<void>;
  zoom(step: ZoomStep): Promise<void>;
  /** The number by which other programs know the window; nothing where the desktop doesn't tell. */
  nativeHandle(): Promise<number | undefined>;
  /** A PNG of the page. */
  capturePage(): Promise<Uint8Array>;
  on<E extends keyof WindowEvents>(event: E, listener: WindowEvents[E]): Ending;
}

/** Seals small texts with a key that the desktop keeps for this person. */
export interface SecretStore {
  /** Whether the desktop has such a store. Asks nobody, and starts nothing. */
  isSecure(): Promise<boolean>;
  /** In Base64. Has the desktop ask for its password, when it is locked. */
  seal(text: string): Promise<string>;
  /** Nothing while it stays locked. Fails where there is no store, no key or another one. */
  unseal(sealed: string, how: 'asking' | 'unasked'): Promise<string | undefined>;
}

/** Pages of strangers, rendered where nobody sees them, apart from everything of ours. They stay on https. */
export interface OffscreenPages {
  open(url: string, events: OffscreenEvents): OffscreenPage;
  close(): Promise<void>;
}

export type OffscreenEvents = {
  /** A PNG with its transparency: once the page has loaded, and then whenever it changes. */
  painted(png: Uint8Array): void;
  /** The last that is heard of the page. */
  failed(how: 'load' | 'crash'): void;
};

export type OffscreenPage = { close(): void };
