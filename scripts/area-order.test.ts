/*
 * Gives breachesOf a path and a source as plain strings, row by row, and counts the sentences that
 * come back, so the files named need not exist.
 */
import { expect, test } from 'vitest';
import { breachesOf } from './area-order.mjs';

// The number is the count of breaches. The last row expects one despite its empty source, because
// an unlisted area is reported before imports are searched.
test.each([
  ['an area beneath', 'live/views/a.tsx', "import { b } from '../../program/engine/b.ts';", 0],
  ['the model of one above', 'program/engine/a.ts', "import { b } from '../../live/model/b.ts';", 0],
  ['the views of one above', 'program/views/a.tsx', "import { B } from '../../live/views/b.tsx';", 1],
  ['the same, loaded late', 'program/index.ts', "lazy(() => import('../live/views/b.tsx'))", 1],
  ['a model, from the shell', 'shell/area.ts', "import type { B } from '../live/model/b.ts';", 1],
  ['an aid for tests', 'live/index.ts', "import { b } from '../testing/b.ts';", 1],
  ['anything, from a test', 'program/a.test.ts', "import { live } from '../live/index.ts';", 0],
  ['nothing, in an area without a place', 'bell/index.ts', '', 1],
])('importing %s', (_, file, source, count) => expect(breachesOf(file, source)).toHaveLength(count));
