/** Where an output window stands, as the host or the page reports it. */
export type OutputWindowLayout = {
  /** `program`, `channel:<id>` or `receiver:<feed>`. */
  readonly key: string;
  readonly bounds: { readonly x: number; readonly y: number; readonly width: number; readonly height: number };
  readonly displayId: string;
  readonly fullscreen: boolean;
  readonly maximized: boolean;
};

export type HelperState = { readonly state: string; readonly owned: boolean; readonly restarts: number };
export type HelperStatus = { readonly encoder: HelperState; readonly lighting: HelperState };

export type ProjectCommand = 'new' | 'open' | 'save' | 'save-as' | 'pending';

/** Everything the page may ask of the host: one line an operation, its request and its reply. */
export type HostRequests = {
  status: { request: undefined; reply: HelperStatus };
  openDiagnostics: { request: undefined; reply: string };
  outputs:
    | { request: { readonly op: 'capture' }; reply: readonly OutputWindowLayout[] }
    | {
        request: { readonly op: 'restore'; readonly windows: readonly OutputWindowLayout[] };
        reply: { readonly missing: readonly string[]; readonly warnings: readonly string[] };
      };
  projectFiles: { request: { readonly op: 'title'; readonly name: string }; reply: undefined };
};

/** The interface's handle on the host. Absent when the page runs in a plain browser. */
export interface DesktopBridge {
  status(): Promise<HelperStatus>;
  openDiagnostics(): Promise<string>;
  outputs(request: { readonly op: 'capture' }): Promise<readonly OutputWindowLayout[]>;
  outputs(request: {
    readonly op: 'restore';
    readonly windows: readonly OutputWindowLayout[];
  }): Promise<{ readonly missing: readonly string[]; readonly warnings: readonly string[] }>;
  projectFiles(request: { readonly op: 'title'; readonly name: string }): Promise<void>;
  onProjectCommand(listener: (command: ProjectCommand) => void): () => void;
}

declare global {
  interface Window {
    readonly corvellanDesktop?: DesktopBridge;
  }
}
