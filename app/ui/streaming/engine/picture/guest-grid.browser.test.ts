import { expect, test } from 'vitest';
import type { GuestLayout } from '../../model/guests.ts';
import { type GuestStageEntry, paintGuestGrid } from './guest-grid.ts';

const colors: Readonly<Record<string, string>> = { '255,0,0': 'G', '0,0,255': '.', '8,16,28': '#' };

/** A caller whose picture is a red square. */
async function guest(change: (stream: MediaStream) => void = () => {}, transparent = false): Promise<GuestStageEntry> {
  const surface = Object.assign(document.createElement('canvas'), { width: 64, height: 64 });
  const stream = surface.captureStream();
  const video = Object.assign(document.createElement('video'), { muted: true, srcObject: stream });
  const brush = surface.getContext('2d');
  const camera = setInterval(() => brush && Object.assign(brush, { fillStyle: 'red' }).fillRect(0, 0, 64, 64), 20);
  await video.play();
  clearInterval(camera);
  change(stream);
  return { id: 'anna', name: '', video, stream, surface, transparent };
}

/** Nine by four points of a blue Program: `G` a guest, `#` a tile, `.` Program. */
function painted(entries: readonly GuestStageEntry[], layout: GuestLayout): string {
  const brush = new OffscreenCanvas(1800, 1000).getContext('2d');
  if (!brush) throw new Error('This browser has no canvas');
  Object.assign(brush, { fillStyle: 'blue' }).fillRect(0, 0, 1800, 1000);
  paintGuestGrid(brush, entries, layout);
  const at = (x: number, y: number) => colors[brush.getImageData(x, y, 1, 1).data.slice(0, 3).join()] ?? '?';
  const row = (y: number) => [20, 300, 580, 620, 900, 1180, 1220, 1500, 1780].map((x) => at(x, y)).join('');
  return [100, 400, 600, 900].map(row).join(' ');
}

const switchedOff = (stream: MediaStream) => void Object.assign(stream.getTracks()[0] ?? {}, { enabled: false });
const gone = (stream: MediaStream) => stream.getTracks()[0]?.stop();

test.each<[string, () => Promise<GuestStageEntry>[], GuestLayout, string]>([
  [
    'five leave a tile free',
    () => [1, 2, 3, 4, 5].map(() => guest()),
    'grid',
    '#G##G##G# #G##G##G# #G##G#... #G##G#...',
  ],
  ['a strip leaves the top', () => [guest(), guest(gone)], 'strip', '......... ......... ......... ####G####'],
  ['a cut-out has no tile', () => [guest(undefined, true)], 'strip', '......... ......... ......... ....G....'],
  ['a camera that is off shows nobody', () => [guest(switchedOff)], 'strip', '......... ......... ......... #########'],
])('%s', async (_, guests, layout, seen) => expect(painted(await Promise.all(guests()), layout)).toBe(seen));
