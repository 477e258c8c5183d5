import type { PatchedFixture } from '../../../shared/lighting/show.ts';

/** For a light's name, of the plot's width. Seldom more than its neighbours leave it: no name may run into the next. */
export function nameRoom({ id, x, y }: PatchedFixture, fixtures: readonly PatchedFixture[]): number {
  const beside = fixtures.filter((other) => other.id !== id && other.x !== x && Math.abs(other.y - y) < 0.2);
  return Math.min(0.25, ...beside.map((other) => Math.abs(other.x - x)));
}
