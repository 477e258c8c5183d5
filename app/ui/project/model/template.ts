import { isAnyRecord, isOneOf, isRecordOf, isText } from '../../../shared/check.ts';
import type { ProjectData } from '../../shell/model/project-keys.ts';

/** A production that the account starts from again and again. */
export type WorkspaceTemplate = {
  readonly id: string;
  readonly kind: 'template';
  readonly name: string;
  readonly accountEmail: string;
  /** ISO 8601. */
  readonly savedAt: string;
  readonly data: ProjectData;
};

export const isWorkspaceTemplate = isRecordOf<WorkspaceTemplate>({
  id: isText,
  kind: isOneOf(['template']),
  name: isText,
  accountEmail: isText,
  savedAt: isText,
  data: isAnyRecord,
});

/** The project's name when the template is recalled. */
export const projectNameOf = ({ name }: WorkspaceTemplate): string => name.replace(/\s+template$/i, '');
