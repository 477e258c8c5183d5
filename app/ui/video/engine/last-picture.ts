/** Only some browsers have it. */
declare const MediaStreamTrackProcessor:
  | (new (options: {
      track: MediaStreamTrack;
    }) => { readonly readable: ReadableStream<VideoFrame> })
  | undefined;

/** Whoever begins to look at a still picture has it after so long. */
const AGAIN_MS = 1000;

/** Waits until the track has ended. By then the browser shows black in its place: this gives what was seen last. */
export async function lastFrameOf(track: MediaStreamTrack): Promise<VideoFrame | undefined> {
  if (typeof MediaStreamTrackProcessor === 'undefined') {
    return new Promise((resolve) => track.addEventListener('ended', () => resolve(undefined), { once: true }));
  }
  const frames = new MediaStreamTrackProcessor({ track }).readable.getReader();
  let last: VideoFrame | undefined;
  for (let next = await frames.read(); next.value; next = await frames.read()) {
    last?.close();
    last = next.value;
  }
  return last;
}

/** Shows the frame until it is stopped. */
export function stillTrack(frame: VideoFrame): MediaStreamTrack {
  const { displayWidth: width, displayHeight: height } = frame;
  const canvas = Object.assign(document.createElement('canvas'), { width, height });
  const context = canvas.getContext('2d', { alpha: false });
  context?.drawImage(frame, 0, 0, width, height);
  const [track] = canvas.captureStream().getVideoTracks();
  if (!track) throw new Error('A canvas gave no picture');
  const showing = setInterval(() => {
    if (track.readyState === 'live') context?.drawImage(canvas, 0, 0);
    else clearInterval(showing);
  }, AGAIN_MS);
  return track;
}
