import type { ReactNode } from 'react';
import { Badge, EmptyState } from '../../kit/index.ts';
import { names } from '../../kit/names.ts';
import { useInSight } from '../../kit/use-in-sight.ts';
import type { Cue } from '../../queue/model/cue.ts';
import { selectedCue } from '../../queue/model/playlists.ts';
import { cueDisplayLines, pageStart } from '../../queue/model/song-lines.ts';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import { type LyricSection, lyricSections } from '../model/lyric-sections.ts';
import { goToFirstLine, goToSection } from '../operations/go-to-section.ts';
import css from './cue-words.module.css';
import panel from './output-panel.module.css';
import parts from './parts.module.css';

/** All the words of the cue in Preview, of which a monitor shows only a page. Its children stand below them. */
export function CueWords({ children }: { readonly children: ReactNode }) {
  const cue = useSelected(({ queue }) => selectedCue(queue));
  const isSong = cue.type === 'song';
  return (
    <section className={panel.half} aria-label={`${isSong ? 'Lyrics' : 'Text'} of ${cue.title}`}>
      <header>
        <h3 className={parts.heading}>
          <span>{isSong ? 'Lyrics' : 'Text'}</span>
          {cue.title}
        </h3>
      </header>
      <div key={cue.id} className={parts.scrolls}>
        {!cue.content.trim() ? (
          <EmptyState title="No words">Double-click a cue to write its text.</EmptyState>
        ) : isSong ? (
          <Lyrics cue={cue} />
        ) : (
          <p className={css.text}>{cue.content}</p>
        )}
      </div>
      {children}
    </section>
  );
}

/** Which lines are shown, from the first to before the last. */
type Page = { readonly from: number; readonly to: number };

/** Section by section. A click on one begins the Preview page there. */
function Lyrics({ cue }: { readonly cue: Cue }) {
  const per = useSelected(({ queue }) => queue.linesPerScroll);
  const previewLine = useSelected(({ queue }) => queue.selectedSongLineOffset);
  const liveLine = useSelected(({ program }) =>
    program.liveCue.id === cue.id ? program.liveSongLineOffset : undefined,
  );
  const livePer = useSelected(({ program }) => program.liveLinesPerScroll);
  const count = cueDisplayLines(cue).length;
  const pageAt = (line: number, length: number): Page => {
    const from = pageStart(line, count, length);
    return { from, to: Math.min(count, from + length) };
  };
  return (
    <div className={css.lyrics}>
      {lyricSections(cue).map((section) => (
        <Section
          key={`${section.label} ${section.occurrence}`}
          section={section}
          preview={pageAt(previewLine, per)}
          live={liveLine === undefined ? undefined : pageAt(liveLine, livePer)}
        />
      ))}
    </div>
  );
}

type SectionProps = { readonly section: LyricSection; readonly preview: Page; readonly live: Page | undefined };

const shows = (page: Page | undefined, line: number) => page !== undefined && line >= page.from && line < page.to;

function Section({ section, preview, live }: SectionProps) {
  const shell = useShell();
  const { label, occurrence, start, lines } = section;
  const open = () => (label ? shell.run(goToSection, label, occurrence) : shell.run(goToFirstLine));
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
        <Line key={id} text={text} ready={shows(preview, start + index)} live={shows(live, start + index)} />
      ))}
    </button>
  );
}

function Line({ text, ready, live }: { readonly text: string; readonly ready: boolean; readonly live: boolean }) {
  const line = useInSight<HTMLSpanElement>(live || ready);
  return (
    <span ref={line} className={names(css.line, ready && css.ready, live && css.live)}>
      {text}
    </span>
  );
}
