/*
 * Lays out the library workspace: a heading beside a slot for output, and under them the Bible
 * tools, the song builder, the content library and the imports.
 */
import { Slot } from '../../shell/views/slot.tsx';
import { useSelected } from '../../shell/views/use-shell.ts';
import { BibleTools } from './bible-tools.tsx';
import { ContentLibrary } from './content-library.tsx';
import { Imports } from './imports.tsx';
import css from './library.module.css';
import { SongBuilder } from './song-builder.tsx';

/** Where a service is prepared. */
export default function LibraryWorkspace() {
  // Changes only a class name; the slot keeps its place in the tree, so pinning the dock does not
  // remount what it holds.
  const pinned = useSelected(({ workspace }) => workspace.monitorDockPinned);
  return (
    <section className={css.library} aria-label="Library">
      <div className={pinned ? css.beside : css.below}>
        <h2 className={css.heading}>
          <span className={css.muted}>Library</span> Content Prep
        </h2>
        <Slot name="library-output" />
      </div>
      <div className={css.columns}>
        <BibleTools />
        <SongBuilder />
        <ContentLibrary />
        <Imports />
      </div>
    </section>
  );
}
