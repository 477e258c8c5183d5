import type { Handler } from '../bridge/bridge-server.ts';
import type { SwitchAnswer } from '../shared/bridge.ts';
import { SONGS_STAY_BEHIND } from '../shared/project-switch.ts';
import { asRecord } from '../shared/record.ts';
import type { MessageBoxes } from '../windows/message-boxes.ts';
import type { FileDialogs } from './file-dialogs.ts';
import type { ProjectDialogs, ProjectFiles } from './project-files.ts';

const filter = { name: 'Corvellan project', extension: 'corvellan-project' };

const switchAnswers = { Save: 'save', 'Don’t Save': 'discard', Cancel: 'cancel' } as const;

export function projectDialogs(dialogs: FileDialogs): ProjectDialogs {
  return {
    open: () => dialogs.choose({ purpose: 'open', title: 'Open Corvellan project', filter }),
    save: (suggestion) => dialogs.choose({ purpose: 'save', title: 'Save Corvellan project', filter, suggestion }),
  };
}

/** A project's text travels as bytes, beside the rest of its message. */
export function projectRequests(projectFiles: ProjectFiles, boxes: Pick<MessageBoxes, 'show'>): Handler {
  async function confirmSwitch(): Promise<SwitchAnswer> {
    const button = await boxes.show({
      kind: 'question',
      message: 'Save the current project before continuing?',
      detail: SONGS_STAY_BEHIND,
      buttons: ['Save', 'Don’t Save', 'Cancel'],
      preferred: 'Save',
      cancel: 'Cancel',
    });
    return switchAnswers[button];
  }

  return async (request, window) => {
    const fields = asRecord(request);
    if (fields.op === 'confirm-switch') return confirmSwitch();
    if (fields.op === 'title') {
      return window.setTitle(`${String(fields.name ?? 'Untitled project').slice(0, 160)} — Corvellan Halvane`);
    }
    const text = fields.text instanceof Uint8Array ? new TextDecoder().decode(fields.text) : undefined;
    const answer = asRecord(await projectFiles.request({ ...fields, text }));
    if (!answer.token) return;
    return typeof answer.text === 'string' ? { ...answer, text: new TextEncoder().encode(answer.text) } : answer;
  };
}
