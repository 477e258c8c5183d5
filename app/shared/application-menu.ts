type Entry = {
  readonly command: string;
  readonly label: string;
  readonly keys?: string;
  /** A line stands above it. */
  readonly isApart?: true;
};

/** The program's own menus. The console draws them; the host does what they say. */
export const applicationMenu = {
  File: [
    { command: 'new', label: 'New Project', keys: 'Ctrl+N' },
    { command: 'open', label: 'Open Project…', keys: 'Ctrl+O' },
    { command: 'save', label: 'Save Project', keys: 'Ctrl+S', isApart: true },
    { command: 'save-as', label: 'Save Project As…', keys: 'Ctrl+Shift+S' },
  ],
  Corvellan: [
    { command: 'show-status', label: 'Show connection status' },
    { command: 'reset-permissions', label: 'Reset saved device permissions' },
    { command: 'open-diagnostics', label: 'Open diagnostics folder' },
    { command: 'administrator', label: 'Administrator login' },
    { command: 'quit', label: 'Quit Corvellan', isApart: true },
  ],
  Edit: [
    { command: 'undo', label: 'Undo', keys: 'Ctrl+Z' },
    { command: 'redo', label: 'Redo', keys: 'Ctrl+Shift+Z' },
    { command: 'cut', label: 'Cut', keys: 'Ctrl+X', isApart: true },
    { command: 'copy', label: 'Copy', keys: 'Ctrl+C' },
    { command: 'paste', label: 'Paste', keys: 'Ctrl+V' },
    { command: 'selectAll', label: 'Select All', keys: 'Ctrl+A' },
  ],
  View: [
    { command: 'full-screen', label: 'Toggle Full Screen', keys: 'F11' },
    { command: 'zoom-reset', label: 'Actual Size', keys: 'Ctrl+0', isApart: true },
    { command: 'zoom-in', label: 'Zoom In', keys: 'Ctrl++' },
    { command: 'zoom-out', label: 'Zoom Out', keys: 'Ctrl+-' },
  ],
} as const satisfies Record<string, readonly Entry[]>;

export type MenuCommand = (typeof applicationMenu)[keyof typeof applicationMenu][number]['command'];

export type MenuEntry = Entry & { readonly command: MenuCommand };

export const menuEntries: readonly MenuEntry[] = Object.values(applicationMenu).flat();

/**
 * The keys that the host takes from every window. Those of editing and zooming stay with the browser, which offers them
 * to the page first and keeps them in step with what is typed.
 */
export const hostAccelerators: readonly string[] = [...applicationMenu.File.map(({ keys }) => keys), 'F11'];
