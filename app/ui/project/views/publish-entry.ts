import type { MenuAction } from '../../shell/model/context-menu.ts';
import type { ProjectState } from '../model/project-state.ts';

/** The administrator's entry in the menu of something that others may want. New content may be meant for nobody else. */
export function publishEntry({ publishScope }: ProjectState, publish: () => void): MenuAction {
  const isShared = publishScope === 'public';
  return {
    label: isShared ? 'Publish for everyone' : 'Publish for everyone: choose “Everyone” first',
    disabled: !isShared,
    onSelect: publish,
  };
}
