import koffi from 'koffi';

export type Size = { readonly width: number; readonly height: number };
export type Box = Size & { readonly x: number; readonly y: number };

const EVENT_BYTES = 192;
const [KEY_PRESS, KEY_RELEASE, CLIENT_MESSAGE] = [2, 3, 33];
const PRESSES_AND_RELEASES = (1 << 0) | (1 << 1);
const SIZE_HINTS_BYTES = 80;
const SMALLEST_AND_LARGEST = (1 << 4) | (1 << 5);

/** As much of the X server as a frame around an editor needs. Windows are their numbers. */
function connect() {
  const x11 = koffi.load('libX11.so.6');
  const display = x11.func('void *XOpenDisplay(const char *)')(null);
  if (!display) throw new Error('There is no screen for the editor');
  /** With the display as its first argument. */
  const bound = (result: string, name: string, ...args: string[]) =>
    x11.func(name, result, ['void *', ...args]).bind(null, display);
  // The window that an editor stands in may be closed at any moment. Unless told, the library ends the process for that.
  const ignore = koffi.register(() => 0, koffi.pointer(koffi.proto('int', ['void *', 'void *'])));
  x11.func('void *XSetErrorHandler(void *)')(ignore);

  const root: number = bound('ulong', 'XDefaultRootWindow')();
  const create = bound('ulong', 'XCreateSimpleWindow', 'ulong', 'int', 'int', 'uint', 'uint', 'uint', 'ulong', 'ulong');
  const geometry = bound('int', 'XGetGeometry', 'ulong', ...Array.from({ length: 7 }, () => 'void *'));
  const moveResize = bound('int', 'XMoveResizeWindow', 'ulong', 'int', 'int', 'uint', 'uint');
  const reparent = bound('int', 'XReparentWindow', 'ulong', 'ulong', 'int', 'int');
  const setProtocols = bound('int', 'XSetWMProtocols', 'ulong', 'void *', 'int');
  const setHints = bound('void', 'XSetWMNormalHints', 'ulong', 'void *');
  const storeName = bound('int', 'XStoreName', 'ulong', 'str');
  const pending = bound('int', 'XPending');
  const nextEvent = bound('int', 'XNextEvent', 'void *');
  const sendEvent = bound('int', 'XSendEvent', 'ulong', 'int', 'long', 'void *');
  const selectInput = bound('int', 'XSelectInput', 'ulong', 'long');
  const inputFocus = bound('int', 'XGetInputFocus', 'void *', 'void *');
  const queryTree = bound('int', 'XQueryTree', 'ulong', 'void *', 'void *', '_Out_ void **', 'void *');
  const free = x11.func('int XFree(void *)');
  const sync = bound('int', 'XSync', 'int');
  const askToClose = BigInt(bound('ulong', 'XInternAtom', 'str', 'int')('WM_DELETE_WINDOW', 0));
  const ofWindow = (name: string): ((window: number) => void) => bound('int', name, 'ulong');
  const asked = new Set<number>();

  function childrenOf(window: number): readonly number[] {
    const [list, count, rest] = [[null], new Uint32Array(1), Buffer.alloc(8)];
    if (!queryTree(window, rest, rest, list, count) || !list[0]) return [];
    const children = Array.from(koffi.decode(list[0], 'ulong', count[0] ?? 0), Number);
    free(list[0]);
    return children;
  }

  function hearKeysIn(window: number): void {
    for (const child of childrenOf(window)) {
      selectInput(child, PRESSES_AND_RELEASES);
      hearKeysIn(child);
    }
  }

  function readEvents(onKey?: (event: Buffer) => void): void {
    const event = Buffer.alloc(EVENT_BYTES);
    while (pending() > 0) {
      nextEvent(event);
      const type = event.readInt32LE(0);
      if (type === KEY_PRESS || type === KEY_RELEASE) onKey?.(event);
      const isClose = type === CLIENT_MESSAGE && event.readBigUInt64LE(56) === askToClose;
      if (isClose) asked.add(Number(event.readBigUInt64LE(32)));
    }
  }

  return {
    root,
    create: (parent: number): number => create(parent, 0, 0, 1, 1, 0, 0, 0),
    name: (window: number, title: string): void => storeName(window, title),
    show: ofWindow('XMapRaised'),
    hide: ofWindow('XUnmapWindow'),
    destroy: ofWindow('XDestroyWindow'),
    reparent: (window: number, parent: number): void => reparent(window, parent, 0, 0),
    place: (window: number, { x, y, width, height }: Box): void =>
      moveResize(window, Math.round(x), Math.round(y), Math.max(1, Math.round(width)), Math.max(1, Math.round(height))),
    /** Until all that was asked is done: a plug-in has a connection of its own. */
    wait: (): void => sync(0),

    /** Nothing for one that is gone. */
    sizeOf(window: number): Size | undefined {
      const [width, height, rest] = [new Uint32Array(1), new Uint32Array(1), Buffer.alloc(8)];
      const isThere = geometry(window, rest, rest, rest, width, height, rest, rest);
      return isThere ? { width: width[0] ?? 0, height: height[0] ?? 0 } : undefined;
    },

    /** A fixed size, and a close button that asks instead of ending the process. */
    dress(window: number, { width, height }: Size): void {
      const hints = new Int32Array(SIZE_HINTS_BYTES / 4);
      hints.set([SMALLEST_AND_LARGEST, 0, 0, 0, 0, 0, width, height, width, height]);
      setHints(window, hints);
      setProtocols(window, BigUint64Array.of(askToClose), 1);
    },

    hearKeysIn,

    /** Those that were heard, as long as the window has the keyboard: a plug-in that wants text takes it. */
    passKeysTo(window: number): void {
      readEvents((key) => {
        const focus = new BigUint64Array(1);
        inputFocus(focus, Buffer.alloc(8));
        if (Number(focus[0]) !== window) return;
        key.writeBigUInt64LE(BigInt(window), 32);
        sendEvent(window, 0, 0, key);
      });
    },

    wasAskedToClose(window: number): boolean {
      readEvents();
      return asked.delete(window);
    },
  };
}

let connected: ReturnType<typeof connect> | undefined;

/** Only who opens an editor needs one. */
export function screen(): ReturnType<typeof connect> {
  connected ??= connect();
  return connected;
}
