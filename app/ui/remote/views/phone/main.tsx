/*
 * Starts the phone's page: builds one `Phone` from the browser's fetch, storage and address,
 * connects it to page events, then renders it.
 */
import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import '../../../kit/tokens.css';
import { createMemoryStore } from '../../../shell/engine/memory-storage.ts';
import { openKeyValueStore } from '../../../shell/engine/storage.ts';
import { PAIRING_KEY, Phone } from '../../engine/phone/phone.ts';
import { PhonePage } from './phone-page.tsx';

async function start(root: HTMLElement): Promise<void> {
  // `fetch` is bound because browsers refuse to run it as a method of another object. If storage
  // can't be opened, memory takes its place and the pairing lasts only until the page is closed or
  // reloaded.
  const phone = new Phone({
    fetch: window.fetch.bind(window),
    storage: await openKeyValueStore([PAIRING_KEY]).catch(() => createMemoryStore()),
    fragment: { read: () => location.hash, remove: () => history.replaceState(null, '', location.pathname) },
  });
  // A new fragment in the address doesn't reload the page, so it has to be passed on here.
  window.addEventListener('hashchange', () => phone.open());
  document.addEventListener('visibilitychange', () => phone.wake());
  createRoot(root).render(
    <StrictMode>
      <PhonePage phone={phone} />
    </StrictMode>,
  );
}

const root = document.getElementById('root');
if (!root) throw new Error('The page has no root');
void start(root);
