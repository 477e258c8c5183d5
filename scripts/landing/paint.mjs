// Paints the pictures of the front page into `app/ui/public/landing/`. Build first: it paints in a page of the service.
import { execFileSync } from 'node:child_process';
import { writeFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { withPageScript } from '../bench/page-script.mjs';

const folder = fileURLToPath(new URL('../../app/ui/public/landing/', import.meta.url));

await withPageScript('../landing/pictures.ts', async (page) => {
  const png = async (/** @type {string} */ name) => Buffer.from(await page.evaluate(`bench.${name}()`), 'base64');
  for (const name of ['scoreboard', 'quiz']) writeFileSync(`${folder}${name}.png`, await png(name));
  const toWebp = '-loglevel error -y -i - -quality 90'.split(' ');
  execFileSync('ffmpeg', [...toWebp, `${folder}stage.webp`], { input: await png('stage') });
});
