import { runInside } from '../inside.ts';
import type { Namespace } from '../network.ts';
import type { LampCalls } from './program.ts';

/** Smart lamps on the stage of a venue's network, each at an address of its own. */
export const openLamps = (stage: Namespace) => runInside<LampCalls>(stage, new URL('./program.ts', import.meta.url));
