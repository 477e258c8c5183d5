/** The class names that apply. */
export function names(...list: readonly (string | false | undefined)[]): string {
  return list.filter(Boolean).join(' ');
}
