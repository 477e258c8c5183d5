import type { ProjectPlace } from '../../../shared/bridge.ts';
import { isOptional, isRecordOf, isText } from '../../../shared/check.ts';
import type { PublishedContentEntry } from './published.ts';
import type { WorkspaceTemplate } from './template.ts';

/** The file of a project, and what stays the same in it from save to save. `place`: where the next save goes. */
export type ProjectInFile = {
  readonly id: string;
  /** Playlists and songs are the computer's: once another account has worked here, they may be another project's. */
  readonly owner: string;
  readonly createdAt: string;
  readonly place: ProjectPlace | undefined;
};

/** Which saved project the production is, and what it could start from instead. */
export type ProjectState = {
  readonly name: string;
  /** Empty while it was never saved to a file. */
  readonly selectedProjectId: string;
  /** The present one's. Nothing for one that was never saved: it gets a place of its own. */
  readonly inFile: ProjectInFile | null;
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

export const isProjectInFile = isRecordOf<ProjectInFile>({
  id: isText,
  owner: isText,
  createdAt: isText,
  place: isOptional(isRecordOf<ProjectPlace>({ token: isText, fileName: isText })),
});

export const initialProject: ProjectState = {
  name: 'Sunday Service',
  selectedProjectId: '',
  inFile: null,
  templates: [],
  selectedTemplateId: '',
  published: [],
  updatesSeen: '',
  publishScope: 'private',
  successor: null,
};

export const UNTITLED = 'Untitled project';

/** What the operator knows the project by. */
export const projectTitle = ({ project }: { readonly project: ProjectState }): string =>
  project.inFile?.place?.fileName ?? project.name;

/** The setup from before a recall comes back. What the recall itself has opened closes then. */
export const isWayBack = ({ successor }: Pick<ProjectState, 'successor'>): boolean =>
  successor === 'before' || successor === 'failed';
