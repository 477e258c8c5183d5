import type { LivePicture } from '../../video/engine/live-frames.ts';

type Shown = { readonly picture: LivePicture };

/**
 * Where painters find the live picture of a layer. A surface is one of the pictures that a window shows, Preview or
 * Program: the same layer can look different on each. When several views show one layer, the newest counts; closing it
 * uncovers the one before.
 */
export class LivePictures {
  readonly #shown = new Map<string, readonly Shown[]>();

  /** Returns what takes the picture away again. */
  show(surface: string, layerId: string, picture: LivePicture): () => void {
    const key = keyOf(surface, layerId);
    const entry: Shown = { picture };
    this.#shown.set(key, [...(this.#shown.get(key) ?? []), entry]);
    return () => {
      const left = (this.#shown.get(key) ?? []).filter((shown) => shown !== entry);
      if (left.length > 0) this.#shown.set(key, left);
      else this.#shown.delete(key);
    };
  }

  /** Stands in the place of the layer's picture, as long as there is one: it is that picture, graded or keyed. */
  cover(surface: string, layerId: string, picture: LivePicture): () => void {
    return this.show(coversOf(surface), layerId, picture);
  }

  find(surface: string, layerId: string): LivePicture | undefined {
    const original = this.findOriginal(surface, layerId);
    return original && (this.findOriginal(coversOf(surface), layerId) ?? original);
  }

  findOriginal(surface: string, layerId: string): LivePicture | undefined {
    return this.#shown.get(keyOf(surface, layerId))?.at(-1)?.picture;
  }
}

const coversOf = (surface: string): string => `covers of ${surface}`;
const keyOf = (surface: string, layerId: string): string => `${surface} ${layerId}`;

export const livePictures = new LivePictures();
