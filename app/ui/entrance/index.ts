import type { Area } from '../shell/area.ts';
import { BuildBadge } from './views/build-badge.tsx';
import { ChecklistButton } from './views/checklist/checklist-button.tsx';

/** What stands before the workspace. Inside it, the build's name and the list of what this build can do. */
export const entrance: Area = {
  name: 'entrance',
  slots: { 'build-badge': BuildBadge, 'top-bar-tools': ChecklistButton },
};
