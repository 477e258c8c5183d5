/*
 * Tests Bible lookup through the service's own addresses, with the real `diatheke` program and the
 * modules KJV and WEB, so both must be installed where the tests run. The tables cover cleaned
 * text, spellings of references and refusals; the last tests change PATH to take the program away
 * or to put a counting wrapper in front of it.
 */
import { chmodSync, readFileSync, writeFileSync } from 'node:fs';
import { delimiter, join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { openService } from './testing/service.ts';

/**
 * Both parts are encoded because references hold blanks, colons and semicolons, and one test asks
 * for a translation called `.*`.
 */
const passage = (reference: string, translation = 'web') =>
  `/api/bible/passages/${encodeURIComponent(reference)}?translation=${encodeURIComponent(translation)}`;

// Each row names something in a module's output that must not show or must not join two words. The
// patterns are anchored where the leftover would stand: at the start for a heading, at the end for
// a glossary.
test.each([
  ['a footnote between two words', 'jn3:16', 'web', 'John 3:16', /^For God so loved .* only born Son, .* life\.$/],
  ['a cross reference between two words', 'Mark 10:8', 'web', 'Mark 10:8', /one flesh, so that/],
  ['poetry under a heading', 'Ps 23:1', 'web', 'Psalm 23:1', /^Yahweh is my shepherd;\nI shall lack nothing\.$/],
  ['a glossary behind the last verse', 'Rev 22:21', 'web', 'Revelation 22:21', /^The grace .* Amen\.$/],
  ['a paragraph sign', 'John 3:16', 'kjv', 'John 3:16', /^For God so loved .* begotten Son/],
  ['a typesetter’s mark', 'Ex 32:14', 'kjv', 'Exodus 32:14', /^And the LORD repented/],
  ['a book of one chapter', 'Jude 1', 'kjv', 'Jude 1', /^Jude, the servant.*and ever\. Amen\.$/s],
  ['poetry, verse by verse', 'Ps 117', 'kjv', 'Psalm 117', /^O praise .* people\.\nFor his/],
  [
    'a range beyond the chapter',
    'John 3:35-40',
    'web',
    'John 3:35-36',
    /^The Father loves .* hand\. One .* remains on him\.”$/,
  ],
])('only scripture reaches the screen: %s', async (_, asked, translation, reference, text) => {
  const { body } = await (await openService()).browser().get(passage(asked, translation));
  expect(body).toMatchObject({ reference, translation_id: translation, text: expect.stringMatching(text) });
});

// The last column counts verses. `Jn 3:35-4:2` crosses a chapter: 3:35, 3:36, 4:1 and 4:2 make 4.
// `John 3:18-16` runs backwards, so only its first verse is kept. `Ps 149-151` stops at the last
// psalm, with 9 and 6 verses making 15.
test.each([
  ['Matt. 5.3–5', 'Matthew 5:3-5', 3],
  ['II Kings 2 : 11', '2 Kings 2:11', 1],
  ['1st john 4 8', '1 John 4:8', 1],
  ['Php 4v13', 'Philippians 4:13', 1],
  ['Eccles 3:1-8', 'Ecclesiastes 3:1-8', 8],
  ['Song of Songs 2:4', 'Song of Solomon 2:4', 1],
  ['Jude 24-25', 'Jude 1:24-25', 2],
  ['John 3:18-16', 'John 3:18', 1],
  ['Jn 3:35-4:2', 'John 3:35-4:2', 4],
  ['Ps 23:1,4-5; 24:1', 'Psalm 23:1, 4-5, 24:1', 4],
  ['Ps 149-151', 'Psalm 149-150', 15],
  ['Psalm 119', 'Psalm 119', 176],
])('%s is %s', async (asked, reference, length) => {
  const { body } = await (await openService()).browser().get(passage(asked));
  expect(body).toMatchObject({ reference, verses: { length } });
});

// `Ez` begins both Ezra and Ezekiel, so it names no book. The row with the repeated 119 holds 21
// places, one more than allowed. The rows with `-b` and `-k` show that text shaped like program
// options is treated as an unknown book.
test.each([
  [passage('John 31:6'), 404, 'Bible passage was not found'],
  [passage('Ez 37:1'), 400, 'Use a reference like John 3:16'],
  [passage('Psalm 1-150'), 400, 'Look up at most 5 chapters at once'],
  [passage(`Ps 119${',119'.repeat(20)}`), 400, 'Look up at most 20 places at once'],
  [passage('John 3:99'), 404, 'Bible passage was not found'],
  [passage('-b system -k modulelist'), 400, 'Use a reference like John 3:16'],
  [passage('John 3:16', 'asv'), 404, 'The Bible version ASV is not installed on this computer: choose KJV or WEB.'],
  [passage('John 3:16', '.*'), 404, 'The Bible version .* is not installed on this computer: choose KJV or WEB.'],
  ['/api/bible/chapters/api/web/JHN/22.json', 404, 'Bible passage was not found'],
  ['/api/bible/chapters/api/web/-k/1.json', 404, 'Bible passage was not found'],
])('%s is refused', async (path, status, error) => {
  expect(await (await openService()).browser().get(path)).toMatchObject({ status, body: { error } });
});

test('a chapter comes verse by verse', async () => {
  const { body } = await (await openService()).browser().get('/api/bible/chapters/api/kjv/PSA/117.json');
  expect(body).toMatchObject({
    translation: { shortName: 'KJV' },
    chapter: {
      content: [
        { type: 'verse', number: 1, content: ['O praise the LORD, all ye nations: praise him, all ye people.'] },
        { type: 'verse', number: 2 },
      ],
    },
  });
});

test('a computer without Bibles says so, and finds them once they are installed', async () => {
  const service = await openService();
  onTestFinished(() => void vi.unstubAllEnvs());
  // The data folder holds no `diatheke`, so starting it fails as not found, which counts as having
  // no Bibles.
  vi.stubEnv('PATH', service.data);
  expect((await service.browser().get(passage('John 3:16'))).body.error).toMatch(/^No Bible text is installed/);
  vi.unstubAllEnvs();
  // The same service answers now: it keeps no failed search, but lists the modules again whenever
  // a translation is not among those it knows.
  expect((await service.browser().get(passage('John 3:16'))).status).toBe(200);
});

test('what another device looks up never runs all at once, and keeps nobody here waiting', async () => {
  const { browser, data } = await openService();
  const [program, log] = [join(data, 'diatheke'), join(data, 'runs')];
  // Sets the former PATH for this one call; otherwise the wrapper, which comes first on the new
  // PATH, would start itself over and over.
  const real = `PATH='${process.env.PATH}' diatheke "$@"`;
  writeFileSync(program, `#!/bin/sh\necho 1 >> '${log}'\n${real}\necho -1 >> '${log}'\n`);
  chmodSync(program, 0o700);
  onTestFinished(() => void vi.unstubAllEnvs());
  vi.stubEnv('PATH', data + delimiter + process.env.PATH);

  const [stranger, booth] = [browser('10.0.0.66'), browser()];
  // Twelve different chapters, because a chapter that was read before comes from memory and would
  // start no process.
  const psalms = Array.from({ length: 12 }, (_, at) => stranger.get(passage(`Psalm ${at + 1}:1`)));
  expect((await booth.get(passage('John 3:16'))).status).toBe(200);
  // Given up before it is sent, so it must end as 408 without disturbing the twelve that wait.
  const left = await stranger.fetch(passage('Psalm 99:1'), { signal: AbortSignal.abort() });
  expect([...(await Promise.all(psalms)), left].map(({ status }) => status)).toEqual([...Array(12).fill(200), 408]);
  let running = 0;
  const depths = readFileSync(log, 'utf8')
    .trim()
    .split('\n')
    .map((step) => (running += Number(step)));
  expect(Math.max(...depths)).toBeLessThanOrEqual(2);
});
