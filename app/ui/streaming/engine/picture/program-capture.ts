import type { StreamPixelSurface } from './stream-pixel-surface.ts';

export type ProgramCapture = {
  readonly stream: MediaStream;
  /** What it should have in a second. On air that may differ from the settings, which wait. */
  readonly fps: number;
  /** How many pictures it has had so far. */
  pictures(): number;
  /** Gives the last one once more. */
  repeat(): void;
  stop(): void;
};

/** Only some browsers have it. */
declare const MediaStreamTrackGenerator:
  | (new (options: {
      kind: 'video';
    }) => MediaStreamTrack & { readonly writable: WritableStream<VideoFrame> })
  | undefined;

type Tap = { readonly track: MediaStreamTrack | undefined; take(canvas: HTMLCanvasElement): void };

/** The stream's picture with its sound. The sound is copied: stopping one capture must not silence another. */
export function captureProgramStream(
  surface: Pick<StreamPixelSurface, 'canvas' | 'fps' | 'watch'>,
  fps: number,
  sound: MediaStream | undefined,
): ProgramCapture | undefined {
  const { track, take } = frameTap() ?? canvasTap(surface.canvas, fps);
  if (!track) return undefined;
  const stream = new MediaStream([track, ...(sound?.getAudioTracks() ?? []).map((one) => one.clone())]);
  let pictures = 0;
  const stopWatching = surface.watch((canvas) => {
    pictures += 1;
    take(canvas);
  });
  return {
    stream,
    fps: surface.fps,
    pictures: () => pictures,
    repeat: () => take(surface.canvas),
    stop() {
      stopWatching();
      for (const one of stream.getTracks()) one.stop();
    },
  };
}

/** Costs the page a quarter of what `captureStream` does. */
function frameTap(): Tap | undefined {
  if (typeof MediaStreamTrackGenerator === 'undefined') return undefined;
  const track = new MediaStreamTrackGenerator({ kind: 'video' });
  const writer = track.writable.getWriter();
  return {
    track,
    take(canvas) {
      // With alpha the recorder would encode a second plane.
      const frame = new VideoFrame(canvas, { timestamp: Math.round(performance.now() * 1000), alpha: 'discard' });
      writer.write(frame).catch(() => frame.close());
    },
  };
}

/** A browser refuses a canvas on which a foreign picture was painted. */
function canvasTap(canvas: HTMLCanvasElement, fps: number): Tap {
  try {
    return { track: canvas.captureStream(fps).getVideoTracks()[0], take() {} };
  } catch {
    return { track: undefined, take() {} };
  }
}
