/** Between folders. A whole path shows which system it is of. */
const separatorOf = (path: string) => (path.startsWith('/') ? '/' : '\\');

/** What somebody typed while a folder was open, as a whole path. */
export function typedPath(typed: string, folder: string): string {
  const separator = separatorOf(folder);
  const words = separator === '/' ? typed : typed.replaceAll('/', separator);
  const isWhole = separator === '/' ? words.startsWith('/') : /^([a-z]:)?\\/i.test(words);
  return isWhole ? words : `${folder}${folder.endsWith(separator) ? '' : separator}${words}`;
}

/** The folder with its last separator, and what stands in it. */
export function splitPath(path: string): readonly [folder: string, name: string] {
  const cut = path.lastIndexOf(separatorOf(path)) + 1;
  return [path.slice(0, cut), path.slice(cut)];
}
