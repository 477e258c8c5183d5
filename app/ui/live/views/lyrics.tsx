import { Badge } from '../../kit/index.ts';
import { names } from '../../kit/names.ts';
import { selectedCue } from '../../queue/model/playlists.ts';
import { cueDisplayLines, pageStart } from '../../queue/model/song-lines.ts';
import { useSelected, useShell } from '../../shell/use-shell.ts';
import { type LyricSection, lyricSections } from '../model/lyric-sections.ts';
import { goToFirstLine, goToSection } from '../operations/go-to-section.ts';
import css from './lyrics.module.css';

/** Which lines are shown, from the first to before the last. */
type Page = { readonly from: number; readonly to: number };

/** The whole song in Preview, section by section. A click on one begins the page there. */
export function Lyrics() {
  const cue = useSelected(({ queue }) => selectedCue(queue));
  const per = useSelected(({ queue }) => queue.linesPerScroll);
  const previewLine = useSelected(({ queue }) => queue.selectedSongLineOffset);
  const liveLine = useSelected(({ program }) =>
    program.liveTabMode === 'playlist' && program.liveCue.id === cue.id ? program.liveSongLineOffset : undefined,
  );
  const count = cue.type === 'song' ? cueDisplayLines(cue).length : 0;
  if (count === 0) return null;
  const pageAt = (line: number): Page => {
    const from = pageStart(line, count, per);
    return { from, to: from + per };
  };
  return (
    <section className={css.lyrics} aria-label={`Lyrics of ${cue.title}`}>
      {lyricSections(cue).map((section) => (
        <Section
          key={`${section.label} ${section.occurrence}`}
          section={section}
          preview={pageAt(previewLine)}
          live={liveLine === undefined ? undefined : pageAt(liveLine)}
        />
      ))}
    </section>
  );
}

type SectionProps = { readonly section: LyricSection; readonly preview: Page; readonly live: Page | undefined };

function Section({ section, preview, live }: SectionProps) {
  const shell = useShell();
  const { label, occurrence, start, lines } = section;
  const open = () => (label ? shell.run(goToSection, label, occurrence) : shell.run(goToFirstLine));
  const shows = (page: Page | undefined, line: number) => page !== undefined && line >= page.from && line < page.to;
  const onAir = lines.some((_, index) => shows(live, start + index));
  const next = lines.some((_, index) => shows(preview, start + index));
  return (
    <button type="button" className={css.section} onClick={open}>
      <span className={css.heading}>
        <strong>{label ? `${label} ${occurrence}` : 'Lyrics'}</strong>
        {onAir && <Badge tone="live">LIVE</Badge>}
        {next && <Badge tone="ready">READY</Badge>}
      </span>
      {lines.map(({ id, text }, index) => (
        <span
          key={id}
          className={names(
            css.line,
            shows(preview, start + index) && css.ready,
            shows(live, start + index) && css.live,
          )}
        >
          {text}
        </span>
      ))}
    </button>
  );
}
