import type { Area } from '../shell/area.ts';

/** What phones and agents see of the production, and may do to it. */
export const remote: Area = { name: 'remote' };
