import { StrictMode } from 'react';
import { createRoot } from 'react-dom/client';
import './kit/tokens.css';
import { chosenRoute } from './desktop/model/route.ts';
import { openConsoleStorage } from './shell/engine/console-storage.ts';
import { loadAgain, loadAgainWhenBlank } from './shell/engine/load-again.ts';
import { createMemoryStore } from './shell/engine/memory-storage.ts';
import { openKeyValueStore } from './shell/engine/storage.ts';
import { ServicesContext } from './shell/views/use-services.ts';

const root = document.getElementById('root');
if (!root) throw new Error('The page has no root');
const page = createRoot(root, { onUncaughtError: loadAgain });
let isOpen = false;

async function openConsole() {
  const tellOfFullDisk = async () => {
    const { FullDisk } = await import('./entrance/views/full-disk.tsx');
    if (!isOpen) page.render(<FullDisk />);
  };
  const [{ DesktopRoot }, storage] = await Promise.all([
    import('./console.ts').catch(loadAgain),
    openConsoleStorage(window.corvellanDesktop, () => void tellOfFullDisk()),
  ]);
  return { view: <DesktopRoot />, storage };
}

/** Loads nothing of the console: an output window is there at once, and stays small. */
async function openOutput() {
  void loadAgainWhenBlank();
  const { ProgramOutputPage, storedKeys } = await import('./outputs/output-window.ts').catch(loadAgain);
  // A receiver whose browser keeps nothing still shows what it hears.
  const storage = await openKeyValueStore(storedKeys).catch(() => createMemoryStore());
  return { view: <ProgramOutputPage />, storage };
}

/** A function, as an `await` at the top of a module has the bundler cut the console into seven times as many files. */
async function open() {
  const { view, storage } = await (chosenRoute(window.location) === 'program' ? openOutput() : openConsole());
  const midi =
    'requestMIDIAccess' in navigator ? (options: MIDIOptions) => navigator.requestMIDIAccess(options) : undefined;
  const services = { storage, bridge: window.corvellanDesktop, fetch: window.fetch.bind(window), midi };

  isOpen = true;
  page.render(
    <StrictMode>
      <ServicesContext value={services}>{view}</ServicesContext>
    </StrictMode>,
  );
}

void open();
