import { OutputPanel } from '../../live/views/output-panel.tsx';
import { BibleTools } from './bible-tools.tsx';
import { ContentLibrary } from './content-library.tsx';
import { Imports } from './imports.tsx';
import css from './library.module.css';
import { SongBuilder } from './song-builder.tsx';

/** Where a service is prepared. */
export default function LibraryWorkspace() {
  return (
    <div className={css.library}>
      <div className={css.output}>
        <OutputPanel inLibrary />
      </div>
      <section className={css.prep} aria-label="Library">
        <h2 className={css.heading}>
          <span className={css.muted}>Library</span> Content Prep
        </h2>
        <div className={css.columns}>
          <BibleTools />
          <SongBuilder />
          <ContentLibrary />
          <Imports />
        </div>
      </section>
    </div>
  );
}
