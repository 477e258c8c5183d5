// Holds the interface's areas to one order: each uses only those beneath it, and any other's model.
import { readdirSync, readFileSync } from 'node:fs';
import { join, posix, sep } from 'node:path';
import { fileURLToPath } from 'node:url';

/** From the bottom up. */
export const areaOrder = [
  'kit',
  'shell',
  'audio',
  'queue',
  'video',
  'program',
  'outputs',
  'effects',
  'mixer',
  'streaming',
  'project',
  'library',
  'compositor',
  'cameras',
  'ai-studio',
  'screens',
  'live',
  'control',
  'recorder',
  'song',
  'lighting',
  'fixtures',
  'remote',
  'entrance',
  'admin',
  'desktop',
];

/** They know no area, not even by its model. */
const ground = ['kit', 'shell'];

/** Tests put together whatever they need. */
const isForTests = /\.test\.tsx?$|(^|\/)testing\//;

/**
 * What is wrong with one file's imports, a sentence each.
 * @param {string} file from `app/ui`, with forward slashes
 * @param {string} source
 */
export function breachesOf(file, source) {
  const [area = '', ...inside] = file.split('/');
  if (inside.length === 0 || isForTests.test(file)) return [];
  if (!areaOrder.includes(area)) return [`${file}: "${area}" has no place in scripts/area-order.mjs`];
  return [...source.matchAll(/(?:from|import|import\(|new URL\()\s*'(\.\.\/[^']+)'/g)].flatMap(([, path = '']) => {
    const target = posix.join(posix.dirname(file), path);
    const [other = '', floor] = target.split('/');
    if (other === 'testing' || floor === 'testing') return [`${file} uses ${target}, which is for tests`];
    const isAbove = areaOrder.indexOf(other) > areaOrder.indexOf(area);
    const mayRead = floor === 'model' && !ground.includes(area);
    return isAbove && !mayRead ? [`${file} uses ${target}, but "${other}" stands above "${area}"`] : [];
  });
}

export function breaches() {
  const ui = fileURLToPath(new URL('../app/ui', import.meta.url));
  return readdirSync(ui, { recursive: true, encoding: 'utf8' })
    .filter((file) => /\.tsx?$/.test(file))
    .flatMap((file) => breachesOf(file.replaceAll(sep, '/'), readFileSync(join(ui, file), 'utf8')));
}
