import type { ShaderFrame } from './shader-renderer.ts';
import type { ShaderReply } from './shader-worker.ts';

type Wish = { readonly frame: ShaderFrame; readonly canvas: HTMLCanvasElement };

/** Few enough that the first ones show at once, and that Program never waits for the graphics processor. */
const AT_A_TIME = 6;

/** Draws single frames of moving backgrounds, in a worker that lives only while some are wanted. */
class ShaderStills {
  readonly #waiting = new Set<Wish>();
  #worker: Worker | undefined;

  /** The returned function withdraws the wish. */
  draw(canvas: HTMLCanvasElement, frame: ShaderFrame): () => void {
    const wish = { canvas, frame };
    this.#waiting.add(wish);
    if (!this.#worker) {
      this.#worker = new Worker(new URL('./shader-worker.ts', import.meta.url), { type: 'module' });
      queueMicrotask(() => this.#next());
    }
    return () => void this.#waiting.delete(wish);
  }

  #next(): void {
    const worker = this.#worker;
    const wishes = [...this.#waiting].slice(0, AT_A_TIME);
    if (!worker || wishes.length === 0) {
      worker?.terminate();
      this.#worker = undefined;
      return;
    }
    worker.onmessage = ({ data: { picture } }: MessageEvent<ShaderReply>) => {
      let top = 0;
      for (const wish of wishes) {
        const { width, height } = wish.frame;
        const isWanted = this.#waiting.delete(wish);
        if (picture && isWanted)
          wish.canvas.getContext('2d')?.drawImage(picture, 0, top, width, height, 0, 0, width, height);
        top += height;
      }
      picture?.close();
      this.#next();
    };
    worker.postMessage(wishes.map(({ frame }) => frame));
  }
}

export const shaderStills = new ShaderStills();
