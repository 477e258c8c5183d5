export type Frame = HTMLCanvasElement | ImageBitmap;

/** Hears the newest picture, which holds until the next call; or why there is none. */
export type FrameListener = (frame: Frame | undefined, status: string) => void;

type Feed = {
  readonly listeners: Set<FrameListener>;
  readonly stop: AbortController;
  newest: Parameters<FrameListener>;
};

/** Moving pictures by their address: each is made once for all views of this window, and ends with the last of them. */
export class FrameFeeds {
  readonly #feeds = new Map<string, Feed>();
  readonly #run: (url: string, tell: FrameListener, stop: AbortSignal) => Promise<void>;

  constructor(run: (url: string, tell: FrameListener, stop: AbortSignal) => Promise<void>) {
    this.#run = run;
  }

  /** Tells at once what there is. Ends with the returned function. */
  subscribe(url: string, listener: FrameListener): () => void {
    const feed = this.#feeds.get(url) ?? this.#open(url);
    feed.listeners.add(listener);
    listener(...feed.newest);
    return () => {
      if (!feed.listeners.delete(listener) || feed.listeners.size > 0) return;
      feed.stop.abort();
      this.#feeds.delete(url);
    };
  }

  #open(url: string): Feed {
    const feed: Feed = { listeners: new Set(), stop: new AbortController(), newest: [undefined, ''] };
    this.#feeds.set(url, feed);
    const tell: FrameListener = (...newest) => {
      feed.newest = newest;
      for (const listener of [...feed.listeners]) listener(...newest);
    };
    void this.#run(url, tell, feed.stop.signal);
    return feed;
  }
}
