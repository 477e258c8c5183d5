import type { Bounds, Display, Displays } from './platform.ts';

/** The displays of this computer, as `list` finds them at the moment of asking; the primary one comes first. */
export function createDisplays(list: () => Promise<readonly Display[]>): Displays {
  const primary = async () => {
    const [first] = await list();
    if (!first) throw new Error('No display is connected');
    return first;
  };
  return {
    all: list,
    primary,
    async matching(bounds) {
      const displays = await list();
      const best = displays.toSorted(
        (one, other) => closeness(other.bounds, bounds) - closeness(one.bounds, bounds),
      )[0];
      return best ?? primary();
    },
  };
}

/** The shared area; without one, the distance as a negative number. */
function closeness(display: Bounds, place: Bounds): number {
  const overlap = (start: number, size: number, otherStart: number, otherSize: number) =>
    Math.min(start + size, otherStart + otherSize) - Math.max(start, otherStart);
  const width = overlap(display.x, display.width, place.x, place.width);
  const height = overlap(display.y, display.height, place.y, place.height);
  return width > 0 && height > 0 ? width * height : Math.min(width, 0) + Math.min(height, 0);
}
