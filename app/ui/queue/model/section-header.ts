export const sectionLabels = ['Verse', 'Chorus', 'Bridge', 'Tag', 'Intro', 'Ending'] as const;
export type SectionLabel = (typeof sectionLabels)[number];

const labels: ReadonlyMap<string, SectionLabel> = new Map([
  ['verse', 'Verse'],
  ['vers', 'Verse'],
  ['v', 'Verse'],
  ['chorus', 'Chorus'],
  ['ch', 'Chorus'],
  ['pre-chorus', 'Chorus'],
  ['pre chorus', 'Chorus'],
  ['prechorus', 'Chorus'],
  ['bridge', 'Bridge'],
  ['tag', 'Tag'],
  ['intro', 'Intro'],
  ['instrumental', 'Intro'],
  ['ending', 'Ending'],
  ['outro', 'Ending'],
]);

/** The label behind a section's name in any of its spellings. */
export function canonicalSectionLabel(word: string): SectionLabel | undefined {
  return labels.get(word.trim().toLowerCase());
}

/** The label of a line that only names a section: `[Chorus 2]`, `# Bridge`, `Verse 1:`. */
export function sectionHeaderLabel(line: string): SectionLabel | undefined {
  const name = line
    .trim()
    .replace(/^\[/, '')
    .replace(/\]$/, '')
    .replace(/^#+\s*/, '')
    .replace(/[:：]\s*$/, '');
  return canonicalSectionLabel(name.trimEnd().replace(/(?<!\d)\d+$/, ''));
}
