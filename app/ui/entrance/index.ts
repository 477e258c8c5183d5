import type { Area } from '../shell/area.ts';
import { BuildBadge } from './views/build-badge.tsx';

/** What stands before the workspace. Inside it, only the build's name is left of that. */
export const entrance: Area = { name: 'entrance', slots: { 'build-badge': BuildBadge } };
