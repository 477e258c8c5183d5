import type { FilterPrimitive } from '../model/filter-chain.ts';

let count = 0;

export const hasCanvasFilters = (): boolean => 'filter' in CanvasRenderingContext2D.prototype;

/** A filter that canvases of the page can draw through. An `OffscreenCanvas` can't: it sees no document. */
export class SvgFilter {
  readonly #id = `master-print-${++count}`;
  readonly #host = element({
    tag: 'svg',
    attributes: { 'aria-hidden': 'true', style: 'position: fixed; width: 0; height: 0; pointer-events: none' },
  });

  /** Fills the canvas with the filtered picture. Black lies behind it: a shake or a blur leaves the edges clear. */
  draw(context: CanvasRenderingContext2D, picture: HTMLCanvasElement, children: readonly FilterPrimitive[]): void {
    const { width, height } = context.canvas;
    const region = { filterUnits: 'userSpaceOnUse', x: 0, y: 0, width, height };
    const attributes = { id: this.#id, ...region, 'color-interpolation-filters': 'sRGB' };
    this.#host.replaceChildren(element({ tag: 'filter', attributes, children }));
    if (!this.#host.isConnected) document.body.append(this.#host);
    context.fillRect(0, 0, width, height);
    context.filter = `url(#${this.#id})`;
    context.drawImage(picture, 0, 0);
    context.filter = 'none';
  }

  close(): void {
    this.#host.remove();
  }
}

function element({ tag, attributes, children = [] }: FilterPrimitive): SVGElement {
  const made = document.createElementNS('http://www.w3.org/2000/svg', tag);
  for (const [name, value] of Object.entries(attributes)) made.setAttribute(name, String(value));
  made.append(...children.map(element));
  return made;
}
