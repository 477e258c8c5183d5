// Renders one background into a folder: `node render.mjs KEY FOLDER`. A process each, so that every core paints.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { join } from 'node:path';
import { pipeline } from 'node:stream/promises';
import { seasonsPack, shippedScenes } from './scenes.mjs';
import { HEIGHT, paintFrame, WIDTH } from './strokes.mjs';

const RATE = 30;
const FRAMES = 8 * RATE;

const [key, folder = '.'] = process.argv.slice(2);
const strokes = [...shippedScenes, ...seasonsPack.scenes].find((scene) => scene.key === key)?.strokes();
if (!strokes) throw new Error(`There is no background ${key}`);

const input = `-loglevel error -y -f rawvideo -pix_fmt rgb48le -s ${WIDTH}x${HEIGHT} -r ${RATE} -i -`;
const video = [
  '-vf scale=out_color_matrix=bt709,format=yuv420p10le,scale=1920:1080:flags=bicubic,format=yuv420p',
  '-colorspace bt709 -color_primaries bt709 -color_trc iec61966-2-1',
  // A whole picture every two seconds, for seeking; the dark gets more than its share of the bits.
  `-c:v libx264 -preset veryfast -crf 21 -aq-mode 3 -g ${2 * RATE} -threads 2 -movflags +faststart`,
].join(' ');
const poster = '-frames:v 1 -q:v 3';

const ffmpeg = spawn(
  'ffmpeg',
  [...`${input} ${video}`.split(' '), join(folder, `${key}.mp4`), ...poster.split(' '), join(folder, `${key}.jpg`)],
  { stdio: ['pipe', 'inherit', 'inherit'] },
);
const [[code]] = await Promise.all([
  once(ffmpeg, 'exit'),
  pipeline(function* () {
    for (let frame = 0; frame < FRAMES; frame++) yield Buffer.from(paintFrame(strokes, frame / FRAMES).buffer);
  }, ffmpeg.stdin),
]);
process.exitCode = code ?? 1;
