import type { MouseEventHandler } from 'react';
import { names } from '../../kit/names.ts';
import { isLayerStack } from '../model/derived.ts';
import type { ProgramState } from '../model/program-state.ts';
import type { CompositionEditing } from '../stage/layer-handles.tsx';
import { Stage } from '../stage/stage.tsx';
import css from './output-preview.module.css';

type OutputPreviewProps = {
  readonly title: string;
  readonly program: ProgramState;
  /** The audience sees it now. */
  readonly live?: boolean;
  readonly editing?: CompositionEditing;
  readonly onContextMenu?: MouseEventHandler;
};

/** A monitor: the picture as it goes out, under its name, with the edges that some screens cut off marked. */
export function OutputPreview({ title, program, live = false, editing, onContextMenu }: OutputPreviewProps) {
  return (
    <section aria-label={title} className={names(css.card, live && css.live)} onContextMenu={onContextMenu}>
      <header className={css.header}>
        {title}
        <strong className={css.state}>{live ? 'LIVE' : 'READY'}</strong>
      </header>
      <div className={css.screen}>
        <Stage program={program} surface={live ? 'program' : 'preview'} editing={editing} />
        {!isLayerStack(program.cue) && <div className={css.safeArea} />}
      </div>
    </section>
  );
}
