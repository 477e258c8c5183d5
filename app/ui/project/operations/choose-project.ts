import type { ProjectState } from '../model/project-state.ts';
import type { Operation } from '../operation.ts';

/** Another project file is in use, under its name. */
export const chooseProject: Operation<[project: Partial<ProjectState>]> = (state, _, project) => ({
  state: { ...state, project: { ...state.project, ...project } },
});
