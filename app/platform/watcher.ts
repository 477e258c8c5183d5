import { hostAccelerators } from '../shared/application-menu.ts';

export type Report =
  'focus' | 'blur' | 'moved' | 'part lost' | 'element fills window' | 'element steps back' | 'leave full screen';

declare const corvellanReport: (what: Report) => void;
declare const corvellanAccelerate: (keys: string) => void;

/** The scripts that watch run in a world of their own: pages neither see nor disturb them. */
export const watcherWorld = 'corvellan-watcher';

/** Runs in every frame before the page's own scripts. */
export const watcher = `(${accelerate})(${JSON.stringify(hostAccelerators)}, ${keyName}); (${watch})(${keyName});`;

/** Runs in the top frame of a window whose closing can be refused: makes the browser ask. */
export const closeGuard = `(${guard})();`;

/** Runs in every frame as a script of the page: gives it back what this browser has lost on the way to a console. */
export const repairs = `(${repair})();`;

function repair(): void {
  const { open } = window;
  // Without a word about its looks, a new window would come with tabs.
  window.open = (url, name, features = '') => open.call(window, url, name, `${features},popup`);
  // A browser without messages over the picture (`--kiosk`) refuses to leave full screen, unless the host says so.
  Document.prototype.exitFullscreen = function () {
    return new Promise((resolve, reject) => {
      if (!this.fullscreenElement) reject(new TypeError('Nothing fills the screen'));
      this.addEventListener('fullscreenchange', () => resolve(), { once: true });
      this.dispatchEvent(new Event('corvellan-leave-full-screen'));
    });
  };
}

/** Latin letters count wherever they lie. Keyboards of other scripts have them at the places of the American one. */
function keyName({ key, code }: KeyboardEvent): string {
  return /^[a-z]$/i.test(key) ? key.toUpperCase() : code.replace('Key', '');
}

/** The keys of the program's menus act before any shortcut of the page. */
function accelerate(accelerators: readonly string[], nameOf: typeof keyName): void {
  const onKey = (event: KeyboardEvent) => {
    const { ctrlKey, metaKey, shiftKey, altKey } = event;
    const keys = `${ctrlKey || metaKey ? 'Ctrl+' : ''}${shiftKey ? 'Shift+' : ''}${nameOf(event)}`;
    if (!event.isTrusted || altKey || !accelerators.includes(keys)) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    if (!event.repeat) corvellanAccelerate(keys);
  };
  addEventListener('keydown', onKey, true);
}

function watch(nameOf: typeof keyName): void {
  // One F5 must not end a service. The page may use these keys: only the browser's own action is cancelled.
  const withControl = new Set([...'HJNOPRSTUW', 'F4']);
  const alone = new Set(['F5', 'BrowserBack', 'BrowserForward', 'BrowserRefresh', 'BrowserHome']);
  const withAlt = new Set(['ArrowLeft', 'ArrowRight', 'Home']);
  const isBrowserKey = (name: string, { ctrlKey, metaKey, altKey }: KeyboardEvent) =>
    alone.has(name) || ((ctrlKey || metaKey) && withControl.has(name)) || (altKey && withAlt.has(name));
  const leaveFullScreen = () => corvellanReport('leave full screen');
  const onKey = (event: KeyboardEvent) => {
    if (isBrowserKey(nameOf(event), event)) event.preventDefault();
    else if (event.code === 'Escape') leaveFullScreen();
  };
  addEventListener('keydown', onKey, true);
  // The side buttons of a mouse go back and forward.
  addEventListener('mouseup', (event) => event.button > 2 && event.preventDefault(), true);
  document.addEventListener('corvellan-leave-full-screen', leaveFullScreen);

  if (window !== window.top) return;
  // Where a server sends the page on to, the host sees to.
  window.navigation.addEventListener('navigate', (event) => {
    const isDownload = event.downloadRequest !== null;
    if (!isDownload && new URL(event.destination.url).protocol !== 'https:') event.preventDefault();
  });
  // Without a script a page stays empty, without its looks it is no picture for an audience. What comes later is no part.
  const isPart = (lost: EventTarget | null) =>
    lost instanceof HTMLScriptElement || (lost instanceof HTMLLinkElement && lost.rel === 'stylesheet');
  const onLoss = ({ target }: Event) =>
    document.readyState !== 'complete' && isPart(target) && corvellanReport('part lost');
  addEventListener('error', onLoss, true);
  addEventListener('focus', () => corvellanReport('focus'));
  // A frame inside the page takes the focus from the window, but the window still has it.
  addEventListener('blur', () => setTimeout(() => document.hasFocus() || corvellanReport('blur')));
  const tellFullScreen = () =>
    corvellanReport(document.fullscreenElement ? 'element fills window' : 'element steps back');
  addEventListener('fullscreenchange', tellFullScreen);
  // A new host starts in the middle of a service.
  if (document.fullscreenElement) tellFullScreen();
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
