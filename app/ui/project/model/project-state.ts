import type { PublishedContentEntry } from './published.ts';
import type { WorkspaceTemplate } from './template.ts';

/** Which saved project the production is, and what it could start from instead. */
export type ProjectState = {
  readonly name: string;
  /** Empty while it was never saved to a file. */
  readonly selectedProjectId: string;
  /** The account's own, newest first. */
  readonly templates: readonly WorkspaceTemplate[];
  readonly selectedTemplateId: string;
  /** What the administrator shared on this computer, newest first. */
  readonly published: readonly PublishedContentEntry[];
  /** When the account last took over what was shared: ISO 8601, empty for never. */
  readonly updatesSeen: string;
  /** Whether the administrator's new content is for everyone. */
  readonly publishScope: 'private' | 'public';
  /**
   * What takes its place at this moment: an opened file, a new project, or the setup from before a recall, which is taken
   * back or has failed. Nothing: whatever is recalled is one more moment of the same service.
   */
  readonly successor: 'file' | 'blank' | 'before' | 'failed' | null;
};

export const initialProject: ProjectState = {
  name: 'Sunday Service',
  selectedProjectId: '',
  templates: [],
  selectedTemplateId: '',
  published: [],
  updatesSeen: '',
  publishScope: 'private',
  successor: null,
};

export const UNTITLED = 'Untitled project';

/** The setup from before a recall comes back. What the recall itself has opened closes then. */
export const isWayBack = ({ successor }: Pick<ProjectState, 'successor'>): boolean =>
  successor === 'before' || successor === 'failed';
