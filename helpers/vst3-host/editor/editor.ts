import type { Vst3EditorGeometry } from '../../../app/shared/vst3-request.ts';
import type { Controller } from '../abi/interfaces.ts';
import type { Theirs } from '../abi/objects.ts';
import { EditorWindow } from './editor-window.ts';
import { type Size, screen } from './screen.ts';

/** Hidden under a dialog, it is back at once. Hidden for longer, it gives its memory back. */
const KEPT_MS = 10_000;
const LOOK_MS = 100;
const KEYS_MS = 20;

/** Where the page lies in its window: at the foot, beneath a title bar, with an edge on three sides that may be none. */
function pageIn(window: Size, { viewportWidth, viewportHeight }: Vst3EditorGeometry) {
  // Screens are scaled in steps of 5 %. What is left over is the edge.
  const scale = Math.floor((window.width / viewportWidth) * 20 + 0.05) / 20;
  const edge = Math.max(0, (window.width - viewportWidth * scale) / 2);
  return { scale, left: edge, top: window.height - edge - viewportHeight * scale };
}

/** A plug-in's own editor: docked into a window of the program, or alone on the desktop. */
export class Editor {
  readonly #controller: Theirs<typeof Controller> | undefined;
  readonly #title: string;
  #window: EditorWindow | undefined;
  #parent: number | undefined;
  /** Closes it when it has been hidden for long, watches it while it stands alone, or passes keys on while docked. */
  #timer: NodeJS.Timeout | undefined;

  constructor(controller: Theirs<typeof Controller> | undefined, title: string) {
    this.#controller = controller;
    this.#title = title;
  }

  /** Answers with its size in the page's pixels. */
  dock(parent: number, geometry: Vst3EditorGeometry): Size {
    const x = screen();
    const room = x.sizeOf(parent);
    if (!room) throw new Error('Effect window unavailable');
    const { scale, left, top } = pageIn(room, geometry);
    const { outer, inner, size } = this.#open(scale);
    if (this.#parent !== parent) {
      x.reparent(outer, parent);
      x.hearKeysIn(inner);
    }
    // X gives a key to the window under the pointer. Black must work with the hand still on a knob.
    this.#timer = setInterval(() => x.passKeysTo(parent), KEYS_MS);
    this.#parent = parent;
    const [cutLeft, cutTop] = [geometry.clipLeft * scale, geometry.clipTop * scale];
    x.place(inner, { x: -cutLeft, y: -cutTop, ...size });
    x.place(outer, {
      x: left + geometry.x * scale + cutLeft,
      y: top + geometry.y * scale + cutTop,
      width: Math.min(size.width, geometry.clipRight * scale) - cutLeft,
      height: Math.min(size.height, geometry.clipBottom * scale) - cutTop,
    });
    x.show(outer);
    x.wait();
    return { width: size.width / scale, height: size.height / scale };
  }

  hide(): void {
    if (!this.#window || this.#parent === undefined) return;
    const x = screen();
    x.hide(this.#window.outer);
    x.wait();
    // Those that it took until now.
    x.passKeysTo(this.#parent);
    // Out of a window that may be about to close, and would take it along.
    x.reparent(this.#window.outer, x.root);
    x.wait();
    this.#parent = undefined;
    clearInterval(this.#timer);
    this.#timer = setTimeout(() => this.#close(), KEPT_MS);
  }

  openAlone(): void {
    const x = screen();
    this.hide();
    const window = this.#open(1);
    let fitted: Size | undefined;
    const keepFitted = () => {
      if (window.size === fitted) return;
      fitted = window.size;
      x.dress(window.outer, fitted);
      for (const one of [window.inner, window.outer]) x.place(one, { x: 0, y: 0, ...fitted });
    };
    keepFitted();
    x.show(window.outer);
    x.wait();
    this.#timer = setInterval(() => (x.wasAskedToClose(window.outer) ? this.#close() : keepFitted()), LOOK_MS);
  }

  #open(scale: number): EditorWindow {
    clearTimeout(this.#timer);
    if (this.#window && !screen().sizeOf(this.#window.outer)) this.#close();
    this.#window ??= new EditorWindow(this.#controller, this.#title, scale);
    return this.#window;
  }

  #close(): void {
    clearTimeout(this.#timer);
    this.#window?.close();
    this.#window = undefined;
    this.#parent = undefined;
  }
}
