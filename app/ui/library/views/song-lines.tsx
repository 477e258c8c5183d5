import type { SongLine } from '../../queue/model/song-lines.ts';
import { SingerRoleIcon } from '../../queue/views/singer-role-icon.tsx';
import css from './song-lines.module.css';

type SongLinesProps = { readonly lines: readonly SongLine[]; readonly emptyText?: string };

/** Lyrics line by line, each behind the sign of who sings it. The letters are those of whatever holds them. */
export function SongLines({ lines, emptyText }: SongLinesProps) {
  if (lines.length === 0) return emptyText ? <p className={css.empty}>{emptyText}</p> : null;
  return lines.map(({ id, role, text }) => (
    <p key={id} className={css.line} data-role={role}>
      {role && <SingerRoleIcon role={role} />}
      {text}
    </p>
  ));
}
