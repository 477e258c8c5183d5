import type { Cue } from '../../queue/model/cue.ts';
import type { SectionLabel } from '../../queue/model/section-header.ts';
import { type SongLine, songParts } from '../../queue/model/song-lines.ts';

export type LyricSection = {
  /** Absent for lines above the first header. */
  readonly label?: SectionLabel;
  /** The how manieth of its label it is. */
  readonly occurrence: number;
  /** The display line that it begins with. */
  readonly start: number;
  readonly lines: readonly SongLine[];
};

/** A song as the operator finds a place in it. */
export function lyricSections({ content }: Cue): readonly LyricSection[] {
  const sections: (LyricSection & { lines: SongLine[] })[] = [];
  let start = 0;
  for (const part of songParts(content)) {
    if ('header' in part) {
      const occurrence = sections.filter(({ label }) => label === part.header).length + 1;
      sections.push({ label: part.header, occurrence, start, lines: [] });
      continue;
    }
    const section = sections.at(-1) ?? { occurrence: 1, start, lines: [] };
    if (sections.length === 0) sections.push(section);
    section.lines.push(part.line);
    start += 1;
  }
  return sections;
}
