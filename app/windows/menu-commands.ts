import type { PlatformWindow } from '../platform/platform.ts';
import type { MenuCommand } from '../shared/application-menu.ts';
import type { ProjectCommand } from '../shared/bridge.ts';
import type { ConsolePage } from './console-page.ts';
import { recorderEdit } from './recorder-edit-menu.ts';

type MenuOptions = {
  readonly page: ConsolePage;
  readonly sendProjectCommand: (command: ProjectCommand) => void;
  readonly resetPermissions: () => void;
  readonly showDiagnostics: () => Promise<void>;
  readonly quit: () => Promise<void>;
};

/** Each is given the window in which it was chosen. */
export type MenuCommands = Readonly<Record<MenuCommand, (window: PlatformWindow) => unknown>>;

/** What the entries of the program's menus do. */
export function menuCommands(options: MenuOptions): MenuCommands {
  const { page, sendProjectCommand, resetPermissions, showDiagnostics, quit } = options;
  return {
    new: () => sendProjectCommand('new'),
    open: () => sendProjectCommand('open'),
    save: () => sendProjectCommand('save'),
    'save-as': () => sendProjectCommand('save-as'),
    'show-status': () => page.showStatus(),
    'reset-permissions': resetPermissions,
    'open-diagnostics': showDiagnostics,
    administrator: () => page.visit('/admin'),
    quit,
    undo: (window) => recorderEdit(window, 'undo'),
    redo: (window) => recorderEdit(window, 'redo'),
    cut: (window) => recorderEdit(window, 'cut'),
    copy: (window) => recorderEdit(window, 'copy'),
    paste: (window) => recorderEdit(window, 'paste'),
    selectAll: (window) => recorderEdit(window, 'selectAll'),
    'full-screen': async (window) => window.setFullScreen(!(await window.isFullScreen())),
    'zoom-reset': (window) => window.zoom('reset'),
    'zoom-in': (window) => window.zoom('in'),
    'zoom-out': (window) => window.zoom('out'),
  };
}
