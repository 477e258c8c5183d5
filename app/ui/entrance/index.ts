import type { Area } from '../shell/area.ts';
import { tellOfService } from './engine/running-service.ts';
import { BuildBadge } from './views/build-badge.tsx';
import { ChecklistButton } from './views/checklist/checklist-button.tsx';

/** What stands before the workspace. Inside it, the build's name and the list of what this build can do. */
export const entrance: Area = {
  name: 'entrance',
  start: tellOfService,
  slots: { 'build-badge': BuildBadge, 'top-bar-tools': ChecklistButton },
};
