import { webSourceUrl } from '../../shared/web-link.ts';
import type { OffscreenEvents, OffscreenPage, OffscreenPages } from '../platform.ts';
import type { Session } from '../protocol.ts';
import { HeadlessBrowser } from './headless-browser.ts';
import { watchPictures } from './watch-pictures.ts';

/** Steps that ask no server, such as to `about:blank` or a mail program, are seen only from inside the page. */
const STAY_ON_HTTPS = `if (top === self) navigation.addEventListener('navigate', (step) => {
  if (!step.destination.url.startsWith('https:')) step.preventDefault();
})`;

/** The browser starts with the first page, and ends with the last. */
export class ChromiumOffscreenPages implements OffscreenPages {
  #running: { readonly browser: HeadlessBrowser; readonly pages: Set<() => void> } | undefined;
  #closing: Promise<unknown> = Promise.resolve();

  open(url: string, events: OffscreenEvents): OffscreenPage {
    const running = this.#running ?? this.#start();
    const stop = new AbortController();
    const fail = (how: 'load' | 'crash') => {
      if (!stop.signal.aborted) events.failed(how);
      stop.abort();
    };
    const crash = () => fail('crash');
    running.pages.add(crash);
    render(running.browser, url, { painted: events.painted, failed: fail }, stop.signal).catch(() => fail('load'));
    return {
      close: () => {
        stop.abort();
        running.pages.delete(crash);
        if (running === this.#running && running.pages.size === 0) void this.close();
      },
    };
  }

  async close(): Promise<void> {
    this.#closing = Promise.all([this.#closing, this.#running?.browser.close()]).then(() => {});
    this.#running = undefined;
    await this.#closing;
  }

  #start() {
    const running = { browser: new HeadlessBrowser(), pages: new Set<() => void>() };
    this.#running = running;
    void running.browser.ended.then(() => {
      if (this.#running === running) this.#running = undefined;
      for (const crash of running.pages) crash();
    });
    return running;
  }
}

async function render(browser: HeadlessBrowser, url: string, events: OffscreenEvents, stop: AbortSignal) {
  const { targetId, session } = await browser.openPage();
  const close = () => {
    browser.session.post('Target.closeTarget', { targetId });
    session.close();
  };
  if (stop.aborted) return close();
  stop.addEventListener('abort', close);
  session.on('Inspector.targetCrashed', () => events.failed('crash'));
  session.on('Inspector.detached', () => events.failed('crash'));
  await Promise.all([
    confine(session, targetId),
    session.send('Inspector.enable'),
    session.send('Emulation.setDeviceMetricsOverride', {
      width: 1280,
      height: 720,
      deviceScaleFactor: 1,
      mobile: false,
    }),
    session.send('Emulation.setDefaultBackgroundColorOverride', { color: { r: 0, g: 0, b: 0, a: 0 } }),
    session.send('Emulation.setFocusEmulationEnabled', { enabled: true }),
  ]);
  let hasArrived = false;
  session.on('Page.frameNavigated', ({ frame }) => {
    if (frame.id !== targetId) return;
    hasArrived = true;
    // The browser's own page about an error is nothing for an audience.
    if (frame.unreachableUrl) events.failed('load');
  });
  // Heard from before the navigation: on a busy computer its answer comes together with the end of the loading.
  const loading = session.on('Page.frameStoppedLoading', ({ frameId }) => {
    if (frameId !== targetId || !hasArrived || stop.aborted) return;
    loading();
    void watchPictures(session, events.painted, stop);
  });
  const { errorText } = await session.send('Page.navigate', { url });
  if (errorText) events.failed('load');
}

/** New windows are blocked by the browser itself, since nobody ever clicks here. */
function confine(session: Session, topFrame: string): Promise<unknown> {
  session.on('Page.javascriptDialogOpening', ({ type }) => {
    session.post('Page.handleJavaScriptDialog', { accept: type === 'beforeunload' });
  });
  session.on('Fetch.requestPaused', ({ requestId, request, frameId }) => {
    if (frameId !== topFrame || isWebLink(request.url)) session.post('Fetch.continueRequest', { requestId });
    else session.post('Fetch.failRequest', { requestId, errorReason: 'Aborted' });
  });
  session.on('Fetch.authRequired', ({ requestId }) => {
    session.post('Fetch.continueWithAuth', { requestId, authChallengeResponse: { response: 'CancelAuth' } });
  });
  return Promise.all([
    session.send('Page.enable', {}),
    session.send('Fetch.enable', { patterns: [{ resourceType: 'Document' }], handleAuthRequests: true }),
    session.send('Page.addScriptToEvaluateOnNewDocument', { source: STAY_ON_HTTPS, worldName: 'guard' }),
    session.send('Page.addScriptToEvaluateOnNewDocument', { source: 'window.print = () => {}' }),
  ]);
}

function isWebLink(address: string): boolean {
  try {
    return !!webSourceUrl(address);
  } catch {
    return false;
  }
}
