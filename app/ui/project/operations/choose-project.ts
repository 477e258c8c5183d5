import type { Operation } from '../../shell/operation.ts';
import type { ProjectState } from '../model/project-state.ts';

/** Another project file is in use, under its name. */
export const chooseProject: Operation<[project: Partial<ProjectState>]> = (state, _, project) => ({
  state: { ...state, project: { ...state.project, ...project } },
});
