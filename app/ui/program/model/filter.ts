/** A change of a painted picture. Lengths are pixels of the whole picture. */
export type Filter =
  | readonly [name: 'blur' | 'brightness' | 'saturate' | 'contrast' | 'sepia' | 'invert' | 'hue-rotate', amount: number]
  | readonly [name: 'drop-shadow', right: number, down: number, radius: number, color: string];

/** As a canvas and the page understand it, on a picture of another size. */
export function filterText(filters: readonly Filter[], scale = 1): string {
  return filters.map((filter) => oneFilter(filter, scale)).join(' ') || 'none';
}

function oneFilter(filter: Filter, scale: number): string {
  if (filter[0] === 'drop-shadow') {
    const [name, right, down, radius, color] = filter;
    return `${name}(${right * scale}px ${down * scale}px ${radius * scale}px ${color})`;
  }
  const [name, amount] = filter;
  if (name === 'blur') return `blur(${amount * scale}px)`;
  return name === 'hue-rotate' ? `hue-rotate(${amount}deg)` : `${name}(${amount})`;
}

/** How far the filters paint beyond the edge of the picture. */
export function filterReach(filters: readonly Filter[]): number {
  return Math.max(
    0,
    ...filters.map((filter) => {
      if (filter[0] === 'blur') return 2 * filter[1];
      if (filter[0] !== 'drop-shadow') return 0;
      const [, right, down, radius] = filter;
      return Math.max(Math.abs(right), Math.abs(down)) + 2 * radius;
    }),
  );
}
