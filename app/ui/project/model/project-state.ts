/** Which saved project the production is. */
export type ProjectState = {
  readonly name: string;
  /** Empty while it was never saved to a file. */
  readonly selectedProjectId: string;
};

export const initialProject: ProjectState = { name: 'Sunday Service', selectedProjectId: '' };

export const UNTITLED = 'Untitled project';
