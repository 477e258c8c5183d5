import { asRecord } from '../../../shared/record.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { applyProjectData, currentProjectData, type ProjectData, type ProjectValue } from '../project-data.ts';
import type { Shell } from '../shell.ts';
import type { SnapshotParticipant } from './snapshot-registry.ts';

/** The shell's own part of a snapshot. It comes back before every other. */
export type WorkspaceSection = { readonly core: ProjectData };

export function workspaceSection(shell: Shell, values: readonly ProjectValue[]): SnapshotParticipant<WorkspaceSection> {
  return {
    capture: () => ({ core: currentProjectData(shell.state, values) }),
    validate(section) {
      const { playlists } = asRecord(asRecord(section).core);
      if (!Array.isArray(playlists)) throw new Refusal('Global workspace snapshot is invalid');
    },
    restore({ core }) {
      shell.run(applyProjectData, values, core, { showRecall: true });
      shell.say('Global snapshot recalled');
    },
  };
}
