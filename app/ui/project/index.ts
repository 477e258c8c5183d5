import { mixerEngine } from '../mixer/engine/mixer.ts';
import type { Area } from '../shell/area.ts';
import { snapshotRegistry } from '../shell/engine/snapshot-registry.ts';
import { projectValues, settingValues } from '../shell/project-data.ts';
import { workspaceSection } from './engine/workspace-section.ts';
import { ProjectBar } from './views/project-bar.tsx';

/** The production as a whole: what is saved, opened and recalled at once. */
export const project: Area = {
  name: 'project',
  bar: ProjectBar,
  start(shell, _, engines) {
    const rows = { project: projectValues(engines.areas), settings: settingValues(engines.areas) };
    return engines.get(snapshotRegistry).register('workspace', workspaceSection(shell, engines.get(mixerEngine), rows));
  },
};
