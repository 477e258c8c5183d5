import { live } from './live/index.ts';
import type { Area } from './shell/area.ts';

/** Everything that the console is made of, in its order on screen. */
export const areas: readonly Area[] = [live];
