export type SelectionModifiers = {
  readonly shiftKey?: boolean;
  readonly ctrlKey?: boolean;
  readonly metaKey?: boolean;
  /** Asks for what Ctrl does, as a check box in the row. */
  readonly toggle?: boolean;
};

/** The selected ids after a click on `clicked`. Shift selects from the anchor on; Ctrl or Cmd keeps what was selected. */
export function nextSelection(
  selected: readonly string[],
  clicked: string,
  listed: readonly string[],
  anchor: string,
  { shiftKey, ctrlKey, metaKey, toggle }: SelectionModifiers,
): readonly string[] {
  const inList = new Set(listed);
  const kept = selected.filter((id) => inList.has(id));
  const to = listed.indexOf(clicked);
  if (to < 0) return kept;
  const adds = ctrlKey || metaKey || toggle;
  const from = listed.indexOf(anchor);
  if (shiftKey && from >= 0) {
    const range = listed.slice(Math.min(from, to), Math.max(from, to) + 1);
    return adds ? [...new Set([...kept, ...range])] : range;
  }
  if (!adds) return [clicked];
  return kept.includes(clicked) ? kept.filter((id) => id !== clicked) : [...kept, clicked];
}
