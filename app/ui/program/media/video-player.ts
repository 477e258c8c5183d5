import type { VideoSource } from '../scene/scene-layer.ts';

/** Seconds. Smaller differences are left to the video's own pace: each seek is seen as a jump. */
const [BACK, ANY] = [0.25, 0.8];
const AT_END = 0.04;

/** Keeps a video element where its composition wants it, with as few seeks as possible. */
export class VideoPlayer {
  #source: VideoSource | undefined;
  readonly #stop = new AbortController();
  readonly #video: HTMLVideoElement;

  constructor(video: HTMLVideoElement) {
    this.#video = video;
    video.muted = true;
    video.playsInline = true;
    video.disablePictureInPicture = true;
    video.preload = 'auto';
    const { signal } = this.#stop;
    video.addEventListener('timeupdate', () => this.#keepInside(), { signal });
    video.addEventListener('ended', () => this.#keepInside(), { signal });
  }

  update(next: VideoSource): void {
    const before = this.#source;
    this.#source = next;
    if (before?.address !== next.address) this.#video.src = next.address;
    const asBefore =
      before?.address === next.address &&
      before.playing === next.playing &&
      before.repeats === next.repeats &&
      before.from === next.from &&
      before.to === next.to &&
      (before.position === null) === (next.position === null);
    if (!asBefore) this.#begin(next);
    else if (next.position !== null && before.position !== null) this.#follow(before.position, next.position);
  }

  close(): void {
    this.#stop.abort();
    this.#video.pause();
    this.#video.removeAttribute('src');
    this.#video.load();
  }

  #begin({ playing, position, from, to }: VideoSource): void {
    const video = this.#video;
    if (position !== null) this.#seek(position);
    else if (playing && (video.ended || video.currentTime < from || video.currentTime >= to)) this.#seek(from);
    if (!playing) video.pause();
    else if (!this.#isOver(position)) this.#play();
  }

  #follow(before: number, now: number): void {
    if (!this.#source?.playing) {
      if (now !== before) this.#seek(now);
    } else if (before - now > BACK || Math.abs(now - before) > ANY) {
      this.#seek(now);
      // It may have rested at its end.
      if (!this.#isOver(now)) this.#play();
    }
  }

  /** A film that plays once rests there: asked to go on from its end, the browser would begin it anew. */
  #isOver(position: number | null): boolean {
    if (!this.#source || this.#source.repeats || position === null) return false;
    return position >= Math.min(this.#source.to, this.#video.duration) - AT_END;
  }

  /** Runs round between the ends of what is shown of the file, or stays at the last one. */
  #keepInside(): void {
    if (!this.#source?.playing) return;
    const { from, to, repeats } = this.#source;
    const { duration, currentTime, ended } = this.#video;
    const end = duration > 0 ? Math.min(to, duration) : to;
    if (!ended && currentTime < end - AT_END) return;
    if (repeats) {
      this.#seek(from);
      this.#play();
    } else {
      this.#video.pause();
    }
  }

  #seek(seconds: number): void {
    this.#video.currentTime = seconds;
  }

  #play(): void {
    this.#video.playbackRate = 1;
    // Refused by the browser or overtaken by a pause: the next change asks again.
    this.#video.play().catch(() => {});
  }
}
