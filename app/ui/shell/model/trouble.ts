import type { WorkspaceId } from './workspace.ts';

/** Where something stands. */
export type Place = {
  readonly workspace: WorkspaceId;
  /** One of `workspacePanels`. */
  readonly panel?: string;
  /** What else brings it into sight, such as a section of the lights. The same function each time. */
  readonly open?: () => void;
};

/** What doesn't work, or keeps something from the audience, and stays so until it is mended. */
export type Trouble = {
  /** What is wrong, in one sentence. What it is about comes first: a small window has room for a few words. */
  readonly sentence: string;
  /** `error`: something that should reach people doesn't. */
  readonly tone: 'warn' | 'error';
  /** Where it is mended. Absent: outside the program. */
  readonly place?: Place;
};
