// `npm run tireless -- --minutes 60`: plays random services, with other seeds each time, and tells what breaks a rule.
// `--level state` plays one level alone, `--again FILE` what such an evening has printed. The last line reads
// "N steps, N finds"; only a level that could not be played is a failure.
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { readdirSync, readFileSync } from 'node:fs';
import { fileURLToPath } from 'node:url';
import { parseArgs } from 'node:util';
import { enterFolder } from './folder-use.mjs';
import { prepare } from './setup.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));
const folder = 'app/ui/testing/tireless/';

/** A level is a test file there. The runner's own test is none. */
const levels = readdirSync(root + folder).flatMap((file) => {
  const [, name, isDrawn] = /^(\w+)(\.browser)?\.test\.tsx?$/.exec(file) ?? [];
  return name && name !== 'operator' ? [{ name, file: folder + file, project: isDrawn ? 'browser' : 'node' }] : [];
});

const { values } = parseArgs({
  options: {
    minutes: { type: 'string', default: '10' },
    level: { type: 'string', multiple: true },
    again: { type: 'string' },
  },
});
const minutes = Number(values.minutes);
const unknown = values.level?.find((name) => !levels.some((level) => level.name === name));
if (unknown !== undefined || !(minutes > 0)) {
  console.error(
    `Please give --minutes a number, and --level one of these: ${levels.map(({ name }) => name).join(', ')}`,
  );
  process.exit(1);
}

/**
 * What an evening has printed: a level with the rule, the steps beneath it, and what was wrong after the last of them.
 * @param {string} text @returns {Record<string, string[][]>} by level
 */
function sequencesIn(text) {
  /** @type {Record<string, string[][]>} */
  const found = {};
  /** @type {string[] | undefined} */
  let sequence;
  for (const line of text.split('\n')) {
    const [, level] = /^(\w+): /.exec(line) ?? [];
    if (level) {
      sequence = [];
      found[level] = [...(found[level] ?? []), sequence];
    } else if (/^ {2}[^ →]/.test(line)) sequence?.push(line.trim());
    else sequence = undefined;
  }
  return found;
}

const again = values.again === undefined ? undefined : sequencesIn(readFileSync(values.again, 'utf8'));
const wanted = levels.filter(({ name }) => (values.level?.includes(name) ?? true) && (!again || again[name]));

const until = Date.now() + minutes * 60_000;
await prepare({ for: 'test' });
(await enterFolder()).letOthersIn();

/** @param {typeof levels[number]} level @returns {Promise<{ steps: number, finds: number } | undefined>} */
async function play({ name, file, project }) {
  const evening = JSON.stringify({ level: name, until, again: again?.[name] });
  const program = spawn(
    process.execPath,
    [
      ...['node_modules/vitest/vitest.mjs', 'run', '--project', project, '--reporter=./scripts/tireless-reporter.mjs'],
      // The level's file has tests of its own besides.
      ...['--testNamePattern', 'an evening', file],
    ],
    { cwd: root, stdio: ['ignore', 'ignore', 'inherit', 'ipc'], env: { ...process.env, VITE_TIRELESS: evening } },
  );
  /** @type {{ steps: number, finds: number } | undefined} */
  let result;
  program.on('message', (/** @type {any} */ message) => {
    // What the tools around the level have to say is no find.
    if (message.told) process.stdout.write(message.told);
    else result = message;
  });
  await once(program, 'close');
  if (!result) console.error(`${name}: this level could not be played`);
  return result;
}

const results = await Promise.all(wanted.map(play));
/** @param {'steps' | 'finds'} what */
const sum = (what) => results.reduce((total, result) => total + (result?.[what] ?? 0), 0);
process.exitCode = results.includes(undefined) ? 1 : 0;
console.log(`${sum('steps')} steps, ${sum('finds')} finds`);
