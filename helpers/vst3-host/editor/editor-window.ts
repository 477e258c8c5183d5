import { type Controller, Frame, RunLoop, View, ViewScale } from '../abi/interfaces.ts';
import { type Address, OK, ours, query, release, type Theirs, theirs } from '../abi/objects.ts';
import { Rect } from '../abi/records.ts';
import { runLoop } from './run-loop.ts';
import { type Size, screen } from './screen.ts';

const PLATFORM = 'X11EmbedWindowID';

const sizeOf = ({ left, top, right, bottom }: ReturnType<typeof Rect.at>): Size => ({
  width: right - left,
  height: bottom - top,
});

/** A plug-in's view in a window of its size, inside a second one that cuts it. It begins unseen. */
export class EditorWindow {
  readonly outer: number;
  readonly inner: number;
  /** In the screen's pixels. The plug-in may change it. */
  size: Size;
  readonly #view: Theirs<typeof View>;
  readonly #frame: Address;

  constructor(controller: Theirs<typeof Controller> | undefined, title: string, scale: number) {
    const x = screen();
    const address = controller?.createView('editor');
    const view = address ? theirs(View, address) : undefined;
    if (view?.isPlatformTypeSupported(PLATFORM) !== OK) {
      view?.release();
      throw new Error('This plugin has no editor of its own');
    }
    this.#view = view;
    const resizeView = (_: unknown, wanted: Address | null) => {
      this.size = sizeOf(Rect.at(wanted));
      view.onSize(wanted);
      return OK;
    };
    this.#frame = ours(Frame, { resizeView }, { others: [[RunLoop, runLoop]] });
    view.setFrame(this.#frame);
    const scaling = query(view, ViewScale);
    scaling?.setContentScaleFactor(scale);
    scaling?.release();

    this.size = sizeOf(Rect.read(view.getSize));
    this.outer = x.create(x.root);
    x.name(this.outer, title);
    this.inner = x.create(this.outer);
    x.place(this.inner, { x: 0, y: 0, ...this.size });
    x.show(this.inner);
    x.wait();
    if (view.attached(this.inner, PLATFORM) !== OK) {
      this.#letGo();
      throw new Error('The editor could not be opened');
    }
    this.size = sizeOf(Rect.read(view.getSize));
  }

  close(): void {
    this.#view.removed();
    this.#letGo();
  }

  #letGo(): void {
    this.#view.setFrame(null);
    this.#view.release();
    release(this.#frame);
    screen().destroy(this.outer);
    screen().wait();
  }
}
