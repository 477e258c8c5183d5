import { live } from './live/index.ts';
import { outputs } from './outputs/index.ts';
import { program } from './program/index.ts';
import { queue } from './queue/index.ts';
import type { Area } from './shell/area.ts';

/** Everything that the console is made of, in its order on screen. */
export const areas: readonly Area[] = [live, queue, program, outputs];
