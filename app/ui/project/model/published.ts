import { isOneOf, isOptional, isRecordOf, isText } from '../../../shared/check.ts';
import { isLibraryItem, type LibraryItem } from '../../library/model/library-item.ts';
import type { CompositeLayer } from '../../program/model/layer.ts';
import { isLayer } from '../../program/model/layer-check.ts';
import { isWorkspaceTemplate, type WorkspaceTemplate } from './template.ts';

/** What was published: one of the three, by the entry's kind. */
export type PublishedPayload = {
  readonly item?: LibraryItem;
  readonly template?: WorkspaceTemplate;
  readonly layer?: CompositeLayer;
};

/** Something that the administrator shared with every account of this computer. */
export type PublishedContentEntry = PublishedPayload & {
  readonly id: string;
  readonly kind: 'library' | 'template' | 'element';
  readonly title: string;
  readonly detail: string;
  /** ISO 8601. */
  readonly publishedAt: string;
  /** The administrator's e-mail. */
  readonly publisher: string;
};

export const MOST_PUBLISHED = 240;

export const isPublishedEntry = isRecordOf<PublishedContentEntry>({
  id: isText,
  kind: isOneOf(['library', 'template', 'element']),
  title: isText,
  detail: isText,
  publishedAt: isText,
  publisher: isText,
  item: isOptional(isLibraryItem),
  template: isOptional(isWorkspaceTemplate),
  layer: isOptional(isLayer),
});

/** The sentence over the workspaces; nothing when all was seen. `seen`: ISO 8601, empty for never. */
export function updateNotice(published: readonly PublishedContentEntry[], seen: string): string | undefined {
  const count = published.filter(({ publishedAt }) => publishedAt > seen).length;
  return count === 0 ? undefined : `${count} public update${count === 1 ? '' : 's'} available`;
}
