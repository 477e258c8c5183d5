import { remembered } from '../../../shared/keep.ts';
import { type LightingWorkspaceState, restoreConsoleWorkspace } from '../../../shared/lighting/console-workspace.ts';
import { LARGEST_SHOW, parseLightingShow, readLightingShow } from '../../../shared/lighting/parse-show.ts';
import type { LightingShow } from '../../../shared/lighting/show.ts';
import { asRecord } from '../../../shared/record.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import { KeptRecord } from '../../shell/engine/kept-record.ts';
import type { KeyValueStore } from '../../shell/engine/storage.ts';

/** A show that was recovered, or begun anew, has no working state yet. */
export type SavedWorkspace = { readonly show: LightingShow; readonly workspace?: LightingWorkspaceState };

export function parseLightingWorkspace(text: string) {
  const show = parseLightingShow(text);
  return { show, workspace: restoreConsoleWorkspace(asRecord(JSON.parse(text)).workspace, show) };
}

/** One account's show and working state on the disk. */
export function keptWorkspace(store: KeyValueStore, key: string): KeptRecord<SavedWorkspace> {
  /** A fader step changes the workspace alone: the show is checked and written out once. */
  const showText = remembered((show: LightingShow) => JSON.stringify(readLightingShow(show)));
  return new KeptRecord<SavedWorkspace>(store, key, {
    read: parseLightingWorkspace,
    write({ show, workspace }) {
      if (!workspace) return showText(show);
      const text = `${showText(show).slice(0, -1)},"workspace":${JSON.stringify(workspace)}}`;
      refuseUnless(text.length <= LARGEST_SHOW, 'Lighting workspace exceeds 2 MB; export your show');
      return text;
    },
    overtaken: 'another window has saved a lighting show; export yours, then reload this window',
    atOnce: true,
  });
}
