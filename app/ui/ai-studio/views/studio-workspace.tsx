/*
 * Lays out the AI studio: the generator, then an aside that holds the saved results followed by
 * the panel of user uploads.
 */
import { UserUploadsPanel } from '../../compositor/views/uploads/user-uploads-panel.tsx';
import { Generator } from './generator.tsx';
import { SavedResults } from './saved-results.tsx';
import css from './studio.module.css';

export default function StudioWorkspace() {
  return (
    <section aria-label="AI media generation workspace" className={css.studio}>
      <Generator />
      <aside className={css.library}>
        <SavedResults />
        <UserUploadsPanel />
      </aside>
    </section>
  );
}
