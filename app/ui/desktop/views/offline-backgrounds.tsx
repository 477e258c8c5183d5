import { SharedBackgroundGallery } from '../../library/views/shared-background-gallery.tsx';
import css from './offline-backgrounds.module.css';

/** The backgrounds that came with the program: they play before anybody has signed in. */
export function OfflineBackgrounds() {
  return (
    <main className={css.page}>
      <header>
        <h1 className={css.heading}>Offline motion backgrounds</h1>
        <p>Included with Corvellan Desktop. No account or internet needed to preview.</p>
        <a href="/">Return to Corvellan</a>
      </header>
      <SharedBackgroundGallery />
    </main>
  );
}
