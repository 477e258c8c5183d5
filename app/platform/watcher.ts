export type Report = 'focus' | 'blur' | 'moved' | 'element fills window' | 'element steps back';

declare const corvellanReport: (what: Report) => void;

/** The browser scripts of this folder run in a world of their own: pages neither see nor disturb them. */
export const watcherWorld = 'corvellan-watcher';

/** Runs in every frame before the page's own scripts. */
export const watcher = `(${watch})();`;

/** Runs in the top frame of a window whose closing can be refused: makes the browser ask. */
export const closeGuard = `(${guard})();`;

function watch(): void {
  // One F5 must not end a service. The page may use these keys: only the browser's own action is cancelled.
  const withControl = new Set(['KeyH', 'KeyJ', 'KeyN', 'KeyO', 'KeyP', 'KeyR', 'KeyS', 'KeyT', 'KeyU', 'KeyW', 'F4']);
  const alone = new Set(['F5', 'BrowserBack', 'BrowserForward', 'BrowserRefresh', 'BrowserHome']);
  const withAlt = new Set(['ArrowLeft', 'ArrowRight', 'Home']);
  const isBrowserKey = ({ code, ctrlKey, metaKey, altKey }: KeyboardEvent) =>
    alone.has(code) || ((ctrlKey || metaKey) && withControl.has(code)) || (altKey && withAlt.has(code));
  addEventListener('keydown', (event) => isBrowserKey(event) && event.preventDefault(), true);
  // The side buttons of a mouse go back and forward.
  addEventListener('mouseup', (event) => event.button > 2 && event.preventDefault(), true);

  if (window !== window.top) return;
  addEventListener('focus', () => corvellanReport('focus'));
  // A frame inside the page takes the focus from the window, but the window still has it.
  addEventListener('blur', () => setTimeout(() => document.hasFocus() || corvellanReport('blur')));
  addEventListener('fullscreenchange', () =>
    corvellanReport(document.fullscreenElement ? 'element fills window' : 'element steps back'),
  );
  // Nothing tells a page that its window was moved.
  const place = () => [screenX, screenY, outerWidth, outerHeight].join();
  let last = place();
  let told = last;
  setInterval(() => {
    const now = place();
    if (now === last && now !== told) {
      told = now;
      corvellanReport('moved');
    }
    last = now;
  }, 500);
}

function guard(): void {
  if (window !== window.top) return;
  let isGoingElsewhere = false;
  window.navigation.addEventListener('navigate', () => {
    isGoingElsewhere = true;
    setTimeout(() => {
      isGoingElsewhere = false;
    });
  });
  addEventListener('beforeunload', (event) => isGoingElsewhere || event.preventDefault());
}
