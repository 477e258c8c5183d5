/*
 * Feeds flat-coloured frames through a generated track into a playing video, and checks that
 * `quickToDraw` comes to return something other than the video in the same colour. Both colours go
 * through one video, so the second round passes only once the first copy has been replaced. The
 * clock stands still unless the test moves it, so a copy's age doesn't depend on the machine.
 */
import { expect, onTestFinished, test, vi } from 'vitest';
import { quickToDraw } from './quick-frames.ts';

declare const MediaStreamTrackGenerator: new (options: {
  kind: 'video';
}) => MediaStreamTrack & { readonly writable: WritableStream<VideoFrame> };

function colorOf(picture: CanvasImageSource | undefined): readonly number[] {
  const brush = new OffscreenCanvas(16, 16).getContext('2d');
  if (picture) brush?.drawImage(picture, 0, 0);
  return [...(brush?.getImageData(8, 8, 1, 1).data ?? [])];
}

test.each(['bt709', 'smpte170m'] as const)(
  'a copy follows its video, in the colours that %s gives it',
  async (matrix) => {
    const track = new MediaStreamTrackGenerator({ kind: 'video' });
    const writer = track.writable.getWriter();
    const video = Object.assign(document.createElement('video'), { muted: true, srcObject: new MediaStream([track]) });
    let now = 0;
    const clock = vi.spyOn(performance, 'now').mockImplementation(() => now);
    onTestFinished(() => {
      clock.mockRestore();
      track.stop();
    });
    video.play().catch(() => {});
    let before = colorOf(undefined);
    let timestamp = 0;
    for (const [y, u, v] of [[101, 96, 206] as const, [150, 170, 70] as const]) {
      // I420 at 16 × 16 takes 256 bytes of Y, then 64 each of U and V at half the width and
      // height: 384.
      const planes = new Uint8Array(384).fill(y, 0, 256).fill(u, 256, 320).fill(v, 320);
      const colorSpace = { matrix, primaries: 'bt709', transfer: 'iec61966-2-1', fullRange: false } as const;
      const show = async () => {
        timestamp += 40_000;
        await writer.write(
          new VideoFrame(planes, { format: 'I420', codedWidth: 16, codedHeight: 16, timestamp, colorSpace }),
        );
        return colorOf(video);
      };
      await expect.poll(show).not.toEqual(before);
      before = colorOf(video);
      const isCopied = () => {
        const quick = quickToDraw(video);
        return quick !== video && colorOf(quick).every((value, at) => Math.abs(value - (before[at] ?? 0)) < 4);
      };
      await expect.poll(isCopied).toBe(true);
      // A busy page asks late.
      now += 300;
      await show();
      // The copy is now 300 ms old, under the limit of 1000, so it still stands in though a newer
      // frame has come.
      expect(quickToDraw(video)).not.toBe(video);
    }
  },
);
