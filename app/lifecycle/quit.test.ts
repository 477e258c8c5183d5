import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { createMemoryPlatform } from '../platform/memory.ts';
import { ConsolePage } from '../windows/console-page.ts';
import { MessageBoxes } from '../windows/message-boxes.ts';
import { HostModules } from './host-modules.ts';
import { Quit } from './quit.ts';

beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}));
afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
});

/** A running program, and what happens in it. */
async function run({ button = 'Quit', driveFails = false, pageFinalises = false } = {}) {
  const events: string[] = [];
  const window = await createMemoryPlatform().openMainWindow({ width: 1, height: 1, title: '', show: false });
  window.answer = (expression) => {
    const [event] = expression.match(/stop-multitrack|Quit Corvellan Desktop\?|Recording could not be finalized/) ?? [];
    if (!event) return true;
    events.push(event);
    return { value: button };
  };
  const page = new ConsolePage(window);
  const boxes = new MessageBoxes(page, async () => {
    events.push('a box of its own');
    return button;
  });
  const modules = new HostModules();
  await modules.open([
    { name: 'helpers', close: () => events.push('helpers') },
    { name: 'cameras', close: () => Promise.reject(new Error('No answer')) },
    { name: 'camera video', close: () => events.push('camera video') },
  ]);
  const finalise = async () => (driveFails ? Promise.reject(new Error('EIO')) : events.push('take'));
  const recorder: { take?: string; readonly outcome?: Promise<unknown>; stop(): Promise<unknown> } = {
    ...(pageFinalises && { outcome: finalise() }),
    async stop() {
      delete recorder.take;
      if (!pageFinalises) await finalise();
    },
  };
  recorder.outcome?.catch(() => {});
  return {
    events,
    window,
    recorder,
    ending: new Quit({ page, boxes, recorder, isSelfCheck: false, end: () => modules.close() }),
  };
}

const question = 'Quit Corvellan Desktop?';

test.each([
  ['confirmed', {}, [question, 'stop-multitrack', 'take', 'camera video', 'helpers']],
  ['cancelled', { button: 'Cancel' }, [question]],
  ['with a failing drive', { driveFails: true }, [question, 'stop-multitrack', 'Recording could not be finalized']],
  [
    'with a drive that fails the page’s own stop',
    { driveFails: true, pageFinalises: true },
    [question, 'stop-multitrack', 'Recording could not be finalized'],
  ],
])('quitting from the tray, twice in a hurry, %s', async (_, options, expected) => {
  const { events, window, ending } = await run(options);
  await Promise.all([ending.quit(), ending.quit()]);
  expect(window.isVisible).toBe(true);
  expect(events).toEqual(expected);
  expect(ending.isCommitted).toBe(expected.includes('helpers'));
});

test('a question that was hidden with its window comes back when Quit is chosen again', async () => {
  const { window, ending } = await run();
  window.answer = (expression) => (expression.includes(question) ? new Promise(() => {}) : true);
  void ending.quit();
  await expect.poll(() => window.isVisible).toBe(true);
  await window.hide();
  void ending.quit();
  await expect.poll(() => window.isVisible).toBe(true);
});

test('a signal ends the helpers even when the take can’t be saved', async () => {
  const { events, ending } = await run({ driveFails: true });
  await ending.quitUnasked();
  expect(events).toEqual(['stop-multitrack', 'camera video', 'helpers']);
});

test('a console that hangs keeps nobody from quitting', async () => {
  const { events, window, ending } = await run();
  vi.useFakeTimers();
  window.answer = () => new Promise(() => {});
  await Promise.all([ending.quit(), vi.advanceTimersByTimeAsync(60_000)]);
  expect(events).toEqual(['a box of its own', 'take', 'camera video', 'helpers']);
});

test('a start that fails closes what it has reached, and opens nothing more', async () => {
  const events: string[] = [];
  const module = (name: string, open: () => unknown) => ({ name, open, close: () => events.push(name) });
  const modules = new HostModules();
  const list = [module('a', () => {}), module('b', () => Promise.reject(new Error('No'))), module('c', () => {})];
  await expect(modules.open(list)).rejects.toThrow('No');
  await modules.close();
  expect(events).toEqual(['b', 'a']);
});

test('nothing closes while the page still writes a recording', async () => {
  const { events, window, ending } = await run();
  const answers = ['writing', 'writing', 'done'];
  window.answer = (expression) => {
    const value = expression.includes('finish-recording') ? answers.shift() : undefined;
    if (value) events.push(value);
    return { value };
  };
  await ending.quitUnasked();
  expect(events.filter((event) => event !== 'take')).toEqual(['writing', 'writing', 'done', 'camera video', 'helpers']);
});

const waiting = 'Corvellan ends once the recording is saved';

test.each([
  ['ends once it is saved', ['writing', 'done'], '', [waiting, 'withdrawn'], true],
  ['stays when the operator keeps it open', ['writing', 'hangs'], 'Keep Corvellan open', [waiting], false],
  [
    'asks anew when somebody went on air meanwhile',
    ['writing', 'on air', 'done'],
    '',
    [waiting, 'withdrawn', question],
    true,
  ],
  [
    'asks anew when a take was begun meanwhile',
    ['writing', 'take', 'done'],
    '',
    [waiting, 'withdrawn', question],
    true,
  ],
])('a program that waits for its last recording %s', async (_, answers, chosen, expected, ends) => {
  const { events, window, recorder, ending } = await run();
  const told: string[] = [];
  const left = [...answers];
  window.answer = (expression) => {
    if (expression.includes('finish-recording')) {
      const value = left.shift();
      if (value === 'take') recorder.take = value;
      return value === 'hangs' ? new Promise(() => {}) : { value };
    }
    if (expression.includes('withdraw-questions')) {
      // Others stay: somebody may be choosing a file.
      told.push(expression.includes(waiting) ? 'withdrawn' : 'all withdrawn');
      return true;
    }
    if (expression.includes(question)) told.push(question);
    if (expression.includes(waiting)) told.push(waiting);
    if (expression.includes(waiting)) return chosen ? { value: chosen } : new Promise(() => {});
    return expression.includes(question) ? { value: 'Quit' } : true;
  };
  await ending.quit();
  expect(told).toEqual([question, ...expected]);
  expect([ending.isCommitted, events.includes('helpers')]).toEqual([ends, ends]);
});
