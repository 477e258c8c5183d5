// No new light hangs inside another: neither in the rig plot nor in the room.
import type { PatchedFixture } from '../../../shared/lighting/show.ts';
import type { StagePlacement } from '../../../shared/lighting/stage-placement.ts';

type Place = Pick<PatchedFixture, 'x' | 'y'>;
type Placed = Place & Pick<PatchedFixture, 'stagePlacement'>;

const [COLUMNS, ROWS] = [8, 4];
/** In metres: a light's width, with a hand's breadth between two. */
const STEP = 0.35;

/** The middles of its cells, row after row, and then the places between them: as many as a show has lights. */
const grids: readonly (readonly Place[])[] = [0.5, 0, 0.25, 0.75].flatMap((down) =>
  [0.5, 0, 0.25, 0.75].map((right) =>
    Array.from({ length: COLUMNS * ROWS }, (_, cell) => ({
      x: ((cell % COLUMNS) + right) / COLUMNS,
      y: (Math.floor(cell / COLUMNS) + down) / ROWS,
    })),
  ),
);

const spot = ({ x, y }: Place): string => `${x.toFixed(2)} ${y.toFixed(2)}`;

/** The next free one, read as a page; behind the last it begins again. */
export function nextPlace(fixtures: readonly Placed[], after: Place = { x: 0, y: 0 }): Place {
  const taken = new Set(fixtures.map(spot));
  const isBehind = ({ x, y }: Place) => y > after.y || (y === after.y && x > after.x);
  const [free = []] = grids
    .map((grid) => grid.filter((place) => !taken.has(spot(place))))
    .filter(({ length }) => length);
  return free.find(isBehind) ?? free[0] ?? after;
}

function besideInRoom(placement: StagePlacement, fixtures: readonly Placed[]): StagePlacement {
  const { x, y, z } = placement;
  const others = fixtures.flatMap(({ stagePlacement }) => stagePlacement ?? []);
  const isTaken = (at: number) => others.some((other) => Math.hypot(other.x - at, other.y - y, other.z - z) < STEP / 2);
  // Towards the middle, so that it stays in the room.
  const step = x > 0 ? -STEP : STEP;
  let free = x;
  while (isTaken(free)) free += step;
  return { ...placement, x: free };
}

/** The light where it is meant to hang or, where another hangs already, beside it. */
export function besideOthers<Light extends Placed>(light: Light, fixtures: readonly Placed[]): Light {
  const { stagePlacement } = light;
  return {
    ...light,
    ...(fixtures.some((other) => spot(other) === spot(light)) && nextPlace(fixtures, light)),
    ...(stagePlacement && { stagePlacement: besideInRoom(stagePlacement, fixtures) }),
  };
}
