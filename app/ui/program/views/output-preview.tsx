import type { MouseEventHandler } from 'react';
import { names } from '../../kit/names.ts';
import { isNoCue } from '../../queue/model/playlists.ts';
import { isLayerStack } from '../model/derived.ts';
import type { ProgramState } from '../model/program-state.ts';
import type { CompositionEditing } from '../stage/layer-handles.tsx';
import { OutputStage, Stage } from '../stage/stage.tsx';
import css from './output-preview.module.css';

type OutputPreviewProps = {
  readonly title: string;
  readonly program: ProgramState;
  /** The audience sees it now. */
  readonly live?: boolean;
  /** TAKE would change nothing: what is here is on Program, where something keeps it from the audience. */
  readonly hidden?: boolean;
  readonly editing?: CompositionEditing;
  readonly onContextMenu?: MouseEventHandler;
};

/** Red says that the audience sees the picture: not while one of these is on. */
function keptFromAudience({ blackout, graphicsCleared }: ProgramState): string | false {
  if (blackout) return 'BLACK';
  return graphicsCleared && 'CLEARED';
}

/** A monitor: the picture as it goes out, under its name, with the edges that some screens cut off marked. */
export function OutputPreview({ title, program, live = false, hidden, editing, onContextMenu }: OutputPreviewProps) {
  const kept = live ? keptFromAudience(program) : hidden && 'ON PROGRAM';
  return (
    <section aria-label={title} className={names(css.card, live && css.live)} onContextMenu={onContextMenu}>
      <header className={css.header}>
        {title}
        <strong className={names(css.state, kept && css.kept)}>
          {kept || (live ? 'LIVE' : isNoCue(program.cue) ? 'EMPTY' : 'READY')}
        </strong>
      </header>
      <div className={css.screen}>
        {live ? (
          <OutputStage program={program} namesMissing />
        ) : (
          <Stage program={program} surface="preview" editing={editing} />
        )}
        {!isLayerStack(program.cue) && <div className={css.safeArea} />}
      </div>
    </section>
  );
}
