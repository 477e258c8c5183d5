import type { Bounds } from './platform.ts';

/** What a host leaves behind for the one that follows it after a crash. */
export type Memory = {
  readonly mainWindow?: string;
  /** By the window's id. */
  readonly windows: Readonly<Record<string, WindowMemory>>;
  readonly serviceWindow?: string;
};

export type WindowMemory = {
  readonly secret: string;
  /** How it came to be opened; the main window has no opener. */
  readonly opened?: { readonly by: string; readonly url: string; readonly frameName: string };
  /** Where it stood before it was maximised or went into full screen. */
  readonly place?: Bounds;
  /** Its number on the X display, while it is off the screen. */
  readonly hidden?: number;
  readonly isAwake?: boolean;
};

export type ToHost =
  | { readonly type: 'memory'; readonly memory: Memory }
  | { readonly type: 'second-start'; readonly args: readonly string[]; readonly folder: string };

export type ToKeeper =
  | { readonly type: 'memory'; readonly memory: Memory }
  | { readonly type: 'started' }
  | { readonly type: 'ending' }
  | { readonly type: 'window-wanted' }
  | { readonly type: 'failed'; readonly reason: string };
