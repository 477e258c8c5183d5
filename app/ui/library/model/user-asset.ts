import { isNumber, isOptional, isRecordOf, isText } from '../../../shared/check.ts';
import { mediaTypeOf } from '../../../shared/media-types.ts';
import type { UserAsset } from '../../program/model/live-background.ts';

export const isUserAsset = isRecordOf<UserAsset>({
  key: isText,
  name: isText,
  url: isText,
  contentType: isText,
  size: isNumber,
  uploadedAt: isText,
  sourceLabel: isOptional(isText),
});

/** The id under which the desktop program keeps what a phone sent; none for an upload of the service. */
export const phoneMediaId = ({ key }: UserAsset): string | undefined => /^remote:(.*)/.exec(key)?.[1];

type Named = { readonly name: string; readonly type: string };

/** Some systems tell no type: then the file's ending does. */
const isOfSort = (sort: string, { name, type }: Named) => type.startsWith(sort) || mediaTypeOf(name).startsWith(sort);

/** Whether files of this kind can be shown, and so are kept. Others may still be pictures: a phone's HEIC. */
export const isKeptKind = ({ name }: Pick<Named, 'name'>): boolean => /^(image|video)\//.test(mediaTypeOf(name));

export const isVideoFile = (file: Named): boolean => isOfSort('video/', file);
export const isImageFile = (file: Named): boolean => isOfSort('image/', file);

export const isImageAsset = ({ contentType: type, name, key, url }: UserAsset): boolean =>
  [name, key, url].some((text) => isImageFile({ type, name: text.replace(/[?#].*/, '') }));

export function formatByteSize(bytes: number): string {
  if (!(bytes > 0)) return '0 KB';
  if (bytes >= 2 ** 30) return `${(bytes / 2 ** 30).toFixed(1)} GB`;
  if (bytes >= 2 ** 20) return `${(bytes / 2 ** 20).toFixed(1)} MB`;
  return `${Math.max(1, Math.round(bytes / 2 ** 10))} KB`;
}
