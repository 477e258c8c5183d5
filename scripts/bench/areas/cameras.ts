// A network camera and web links, by the real program. Needs root, for a network of its own.
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { connectCamera, openCameraBooth } from '../../../e2e/camera-booth.ts';
import { Desktop } from '../../../e2e/desktop.ts';
import { until } from '../../../e2e/patience.ts';
import { processesOf } from '../../../e2e/processes.ts';
import { print, SECONDS } from '../measure.mjs';

/** Counts what the page is handed as new pictures. */
const decodedPerSecond = `(async () => {
  const decode = createImageBitmap;
  let count = 0;
  window.createImageBitmap = (source, ...rest) => ((count += source instanceof Blob), decode(source, ...rest));
  await new Promise((resolve) => setTimeout(resolve, ${SECONDS * 1000}));
  window.createImageBitmap = decode;
  return count / ${SECONDS};
})()`;

/**
 * Source text that the page itself runs. The first loop asks without a version until a picture
 * exists. The second then asks with the latest version about every 20 ms and counts the answers
 * that bring a newer one. The first picture is therefore not counted, so a link that stands still
 * should give 0, and the pause keeps the result below 50.
 */
const linkPerSecond = (url: string) => `(async () => {
  const pull = async () => (await corvellanFrames.webLink({ url: '${url}', version })).version;
  const pause = (ms) => new Promise((resolve) => setTimeout(resolve, ms));
  let version, count = 0;
  while (!(version = await pull())) await pause(50);
  for (const end = Date.now() + ${SECONDS * 1000}; Date.now() < end; await pause(20)) {
    const next = await pull();
    if (next) [version, count] = [next, count + 1];
  }
  return count / ${SECONDS};
})()`;

/** Seconds that the second browser has worked. */
function workOfBrowser(folder: string): number {
  // A process name can hold spaces, so the line is cut after its closing bracket. The part behind
  // it starts with the process state, which puts user and system time at places 11 and 12.
  const ticks = processesOf(join(folder, 'corvellan-web-source-')).flatMap(({ pid }) =>
    readFileSync(`/proc/${pid}/stat`, 'utf8').split(') ')[1]?.split(' ').slice(11, 13),
  );
  // Linux reports ticks of a hundredth of a second: 150 user and 50 system ticks make 2 seconds.
  return ticks.reduce((sum, count) => sum + Number(count), 0) / 100;
}

export async function measure(): Promise<void> {
  const desktop = await Desktop.open(mkdtempSync(join(tmpdir(), 'bench-')));
  const booth = await openCameraBooth(desktop);
  try {
    await desktop.start();
    await desktop.createAccount();
    const { console } = desktop;
    // This first run's rate is thrown away. It waits for the link's first picture, so the start of
    // the second browser falls before the reading in `before`.
    await console.evaluate(linkPerSecond(booth.linkTo('/still')));
    const before = workOfBrowser(desktop.folder);
    print('a still web link: pictures a second', await console.evaluate(linkPerSecond(booth.linkTo('/still'))), 'none');
    print('a still web link: cores', (workOfBrowser(desktop.folder) - before) / SECONDS, 'under 0.2');
    const moving = await console.evaluate<number>(linkPerSecond(booth.linkTo('/moving')));
    print('a moving lower third: pictures a second', moving, 'at least 10');

    await desktop.sendProgram();
    await connectCamera(desktop);
    const began = performance.now();
    // The value of the block's last expression is the answer. The video is drawn unscaled, so the
    // single pixel is its top left corner, and item 1 of red, green, blue and alpha has to pass
    // half brightness.
    const isGreen = `{
      const brush = new OffscreenCanvas(1, 1).getContext('2d');
      brush.drawImage(document.querySelector('[role=dialog] video'), 0, 0);
      brush.getImageData(0, 0, 1, 1).data[1] > 128;
    }`;
    await until('the first picture', () => console.evaluate<boolean>(isGreen));
    print('a 720p camera: seconds to the first picture', (performance.now() - began) / 1000, 'within 5');
    await console.press('Load network video in Live preview');
    await desktop.take();
    await wait(2000);
    print(
      'a 720p camera: pictures a second on an output',
      await desktop.projector.evaluate(decodedPerSecond),
      'at least 10',
    );
  } finally {
    // The folder goes last, because the program works in it until it is closed.
    await desktop.close();
    await booth.close();
    rmSync(desktop.folder, { recursive: true, force: true });
  }
}
