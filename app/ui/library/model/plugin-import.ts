import { isOneOf, isRecordOf, isText } from '../../../shared/check.ts';

/** A file that was imported into the library as it is. */
export type PluginImport = {
  readonly id: string;
  readonly name: string;
  /** The file's name. */
  readonly detail: string;
  readonly kind: 'Bible Version' | 'Song Pack' | 'Media Plugin' | 'Integration';
};

export const isPluginImport = isRecordOf<PluginImport>({
  id: isText,
  name: isText,
  detail: isText,
  kind: isOneOf(['Bible Version', 'Song Pack', 'Media Plugin', 'Integration']),
});

/** What a file is taken for, by the first of these words that it holds. */
export function pluginKind(text: string): PluginImport['kind'] {
  if (/bible/i.test(text)) return 'Bible Version';
  if (/song/i.test(text)) return 'Song Pack';
  return /media/i.test(text) ? 'Media Plugin' : 'Integration';
}
