import type { Universes } from '../../app/shared/lighting/dmx.ts';
import { SLOTS } from '../../app/shared/lighting/show.ts';

/** How often the last frame is sent: one may be lost. */
export const LAST_FRAMES = 3;

const zeros = new Uint8Array(SLOTS);

/** A universe without lights goes out all the same, so that whatever is plugged in there stays dark. */
export const slotsOf = (universes: Universes, universe: number): Uint8Array => universes.get(universe) ?? zeros;
