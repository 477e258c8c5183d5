import { fadeLevel, fadeProgress } from './fade.ts';

type Way = { readonly from: number; readonly start: number; readonly ms: number };

/** Levels on their way from where they stood to where they are set. Those that are set here get there at once. */
export class Glide<Key> {
  private readonly ways = new Map<Key, Way>();

  begin(key: Key, from: number, start: number, ms: number): void {
    if (ms > 0) this.ways.set(key, { from, start, ms });
    else this.ways.delete(key);
  }

  at(key: Key, set: number, now: number): number {
    const way = this.ways.get(key);
    return way ? fadeLevel(way.from, set, fadeProgress(now - way.start, way.ms)) : set;
  }

  end(): void {
    this.ways.clear();
  }
}
