/*
 * Draws what is in Preview and what the audience sees. Both monitors take title and lines from the
 * `view` through helpers, so they hold no copy of their own. For a song, Program lists the pages
 * as buttons, marks those on screen and scrolls to the first of them; for other content it prints
 * the lines as text.
 */
import { useEffect, useRef } from 'react';
import type { RemoteItem } from '../../../../shared/remote-state.ts';
import { Badge } from '../../../kit/signs.tsx';
import { previewOf, programOf } from '../../model/phone-words.ts';
import css from './monitors.module.css';
import { usePress } from './press.tsx';
import type { AreaProps } from './use-paired.ts';

/**
 * In layer mode the lines are joined with commas, otherwise with spaces so that they read as
 * running text.
 */
export function PreviewMonitor({ view }: AreaProps) {
  const { title, lines } = previewOf(view);
  return (
    <section aria-label="Preview" className={css.preview}>
      <header>
        <h2>{title}</h2>
        <Badge tone="ready">READY</Badge>
      </header>
      <p>{lines.join(view.mode === 'layer' ? ', ' : ' ')}</p>
    </section>
  );
}

export function ProgramMonitor({ view }: AreaProps) {
  const { title, lines } = programOf(view);
  // Blackout wins when both are set, so the sign reads BLACK and turns to CLEARED once only the
  // blackout is lifted. The content stays on the monitor either way.
  const hidden = view.blackout ? 'BLACK' : view.graphicsCleared && 'CLEARED';
  const isSong = view.lyrics && view.mode !== 'layer';
  return (
    <div className={css.program} data-hidden={Boolean(hidden)}>
      <header>
        <h2>{title}</h2>
        {hidden && <strong>{hidden}</strong>}
        <Badge tone="live">LIVE</Badge>
      </header>
      {isSong ? <SongLines view={view} shown={lines.length} /> : <p className={css.words}>{lines.join('\n')}</p>}
    </div>
  );
}

/** `shown`: how many lines the audience sees at once. */
function SongLines({ view: { pages = [], program = '' }, shown }: AreaProps & { readonly shown: number }) {
  // This is -1 when no page is live. Nothing is then marked as shown, and the effect finds no
  // child at that place and leaves the scroll alone.
  const first = pages.findIndex(({ live }) => live);
  const list = useRef<HTMLOListElement>(null);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another song begins at its own lines
  useEffect(() => {
    const line = list.current?.children[first];
    // What comes next matters more than what was sung.
    if (line instanceof HTMLElement) list.current?.scrollTo({ top: line.offsetTop - 16, behavior: 'smooth' });
  }, [first, program]);
  // With `first` at 2 and `shown` at 2, places 2 and 3 are marked and place 4 is not.
  return (
    <ol ref={list} aria-label="Lines on Program" className={css.lines}>
      {pages.map((line, place) => (
        <SongLine
          key={line.id}
          line={line}
          song={program}
          isShown={first >= 0 && place >= first && place < first + shown}
        />
      ))}
    </ol>
  );
}

type SongLineProps = { readonly line: RemoteItem; readonly song: string; readonly isShown: boolean };

/**
 * A tap jumps straight to this line by its `index`, with the song's id as `expected`, since the
 * same number means another line in another song.
 */
function SongLine({ line: { name, index = 0 }, song, isShown }: SongLineProps) {
  const press = usePress({ command: { type: 'queue.lines.select', value: index, expected: song } });
  return (
    <li>
      <button type="button" aria-current={isShown} {...press}>
        {name}
      </button>
    </li>
  );
}
