/** What a choice offers of a table of kinds: their names, in the table's order. */
export function labelsOf<Kind extends string>(
  kinds: Readonly<Record<Kind, { readonly label: string }>>,
): Readonly<Record<Kind, string>> {
  const rows = Object.entries<{ readonly label: string }>(kinds);
  return Object.fromEntries(rows.map(([kind, { label }]) => [kind, label])) as Record<Kind, string>;
}
