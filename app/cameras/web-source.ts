import type { OffscreenPage, OffscreenPages } from '../platform/platform.ts';
import type { WebLinkFrame } from '../shared/bridge.ts';
import type { Loose } from '../shared/record.ts';
import { refuseUnless } from '../shared/refusal.ts';
import { Alarm } from '../shared/waiting.ts';
import { LOADING_WEB_LINK, webSourceUrl } from '../shared/web-link.ts';

/** A page that no window has asked for in this time is closed. Only so does one that has failed get another chance. */
const IDLE_MS = 4000;

type WebSourceEntry = {
  readonly page: OffscreenPage;
  readonly idle: Alarm;
  /** All that a window is told which doesn't hold this version. */
  newest: WebLinkFrame;
};

/** Renders web links off the screen, each once for all windows. */
export class WebSources {
  readonly #pages: OffscreenPages;
  readonly #sources = new Map<string, WebSourceEntry>();
  /** One count for all pages: a page that opens again repeats no number. */
  #version = 0;

  constructor(pages: OffscreenPages) {
    this.#pages = pages;
  }

  read(request: Loose): WebLinkFrame {
    const url = webSourceUrl(request.url);
    const source = this.#sources.get(url) ?? this.#open(url);
    source.idle.set(IDLE_MS, () => this.#close(url));
    const { newest } = source;
    return request.version === newest.version ? { status: newest.status } : newest;
  }

  async dispose(): Promise<void> {
    for (const url of this.#sources.keys()) this.#close(url);
    await this.#pages.close();
  }

  #open(url: string): WebSourceEntry {
    refuseUnless(this.#sources.size < 4, 'Four Web Link sources are already active');
    const page = this.#pages.open(url, {
      painted: (frame) => {
        this.#version += 1;
        source.newest = { status: '', version: this.#version, frame };
      },
      failed(how) {
        source.newest = { status: how === 'load' ? 'Web Link could not load' : 'Web Link renderer stopped' };
      },
    });
    const source: WebSourceEntry = { page, idle: new Alarm(), newest: { status: LOADING_WEB_LINK } };
    this.#sources.set(url, source);
    return source;
  }

  #close(url: string): void {
    const source = this.#sources.get(url);
    this.#sources.delete(url);
    source?.idle.stop();
    source?.page.close();
  }
}
