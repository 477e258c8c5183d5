/*
 * Shows the shared backgrounds as cards that can be searched, filtered by collection, previewed
 * and downloaded. `useCatalogue` follows the catalogue and supplies both the items and the
 * sentence about their loading; the gallery filters the items anew on each render, so a fresh
 * catalogue passes through the current search at once. The cards keep no state of their own: the
 * gallery remembers which one is previewed and which download was asked for last.
 */
import { Download } from 'lucide-react';
import { useEffect, useState } from 'react';
import { PUBLISHED_KEY, type SharedBackground } from '../../../shared/background-pack.ts';
import { Button, Choice, EmptyState, Icon, Row, StatusLine, TextField } from '../../kit/index.ts';
import { useServices } from '../../shell/views/use-services.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { useStatus } from '../../shell/views/use-status.ts';
import { followSharedBackgrounds } from '../engine/shared-backgrounds.ts';
import { foundBackgrounds } from '../model/shared-background.ts';
import css from './shared-background-gallery.module.css';

/**
 * Without `onUse` the cards offer only preview and download.
 */
type SharedBackgroundGalleryProps = { readonly onUse?: (background: SharedBackground) => void };

/**
 * The message that nothing matches needs a catalogue with items in it, so it does not appear while
 * the catalogue is loading or after a failed first load.
 */
export function SharedBackgroundGallery({ onUse }: SharedBackgroundGalleryProps) {
  const { backgrounds, news } = useCatalogue();
  const [words, setWords] = useState('');
  const [collection, setCollection] = useState('All');
  // Holds one key, so at most one video is mounted; previewing another card turns the former back
  // into its poster.
  const [previewed, setPreviewed] = useState('');
  // The desktop program has no bar in which the browser would tell of a download.
  const [requested, setRequested] = useState('');
  // A `Set` drops repeats and keeps the order of first appearance: items from A, B and A give All,
  // A, B.
  const collections = ['All', ...new Set(backgrounds.map((item) => item.collection))];
  const found = foundBackgrounds(backgrounds, collection, words);

  return (
    <section className={css.gallery}>
      <Row wrap>
        <div className={css.words}>
          <h2>Shared background gallery</h2>
          <StatusLine tone={news.tone}>{news.text} · Free for every user · 16:9</StatusLine>
        </div>
        <TextField
          type="search"
          aria-label="Search shared backgrounds"
          placeholder="Search backgrounds…"
          value={words}
          onChange={(event) => setWords(event.target.value)}
        />
        <Choice aria-label="Shared background collection" of={collections} value={collection} onValue={setCollection} />
      </Row>
      {backgrounds.length > 0 && found.length === 0 && <EmptyState title="No backgrounds match your search." />}
      <div className={css.items}>
        {found.map((item) => (
          <article key={item.key}>
            {item.key === previewed ? (
              <video
                aria-label={`Preview ${item.name}`}
                src={item.url}
                poster={item.poster}
                autoPlay
                controls
                muted
                loop
                playsInline
              />
            ) : (
              <button
                type="button"
                className={css.poster}
                aria-label={`Preview ${item.name}`}
                onClick={() => setPreviewed(item.key)}
              >
                <img src={item.poster} alt="" loading="lazy" />
                <span>▶ Preview</span>
              </button>
            )}
            <h3>{item.name}</h3>
            <p>{item.key.startsWith(PUBLISHED_KEY) ? item.collection : `${item.collection} · 8 seconds`}</p>
            <Row>
              {onUse && <Button onClick={() => onUse(item)}>Use background</Button>}
              <a
                href={item.url}
                download={`${item.key}.mp4`}
                aria-label="Download MP4"
                title="Download MP4"
                onClick={() => setRequested(item.key)}
              >
                <Icon of={Download} />
                <span>Download MP4</span>
              </a>
            </Row>
            {item.key === requested && <StatusLine>Look in Downloads.</StatusLine>}
          </article>
        ))}
      </div>
    </section>
  );
}

/**
 * Joins the catalogue and its status, so that the gallery gets both from one call.
 */
function useCatalogue() {
  const { fetch } = useServices();
  const [backgrounds, setBackgrounds] = useState<readonly SharedBackground[]>([]);
  const status = useStatus('Loading shared backgrounds…');

  useEffect(() => {
    // Replaces the whole list and counts that same list, so the number in the status agrees with
    // what was loaded.
    function show(catalog: readonly SharedBackground[]): void {
      setBackgrounds(catalog);
      status.say(`${catalog.length} shared motion backgrounds`);
    }
    // What this returns becomes the effect's cleanup, which React runs on unmount and before
    // following again with another `fetch` or `status`. A failure changes only the status line;
    // backgrounds already shown stay.
    return followSharedBackgrounds(fetch, show, (sentence) => status.fail(sentence));
  }, [fetch, status]);

  return { backgrounds, news: useSignal(status) };
}
