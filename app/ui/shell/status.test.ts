import { expect, test, vi } from 'vitest';
import { Refusal } from '../../shared/refusal.ts';
import { Status } from './status.ts';

const FAILED = 'The song could not be saved';

function deferred() {
  let [resolve, reject] = [() => {}, (_: unknown) => {}];
  const promise = new Promise<void>((done, failed) => {
    [resolve, reject] = [done, failed];
  });
  return { promise, resolve, reject };
}
const word = (status: Status) => [status.get().tone, status.get().text];

test('an attempt tells what it does, then what is done; the next one takes a failure away', async () => {
  const status = new Status('Ready');
  const upload = deferred();
  const saving = status.attempt(async (say) => {
    say('Saving');
    await upload.promise;
    return 'Saved';
  }, FAILED);
  expect(status.get()).toEqual({ text: 'Saving', tone: 'working', isBusy: true });
  upload.resolve();
  await saving;
  expect(status.get()).toEqual({ text: 'Saved', tone: 'news', isBusy: false });

  await status.attempt(() => {
    throw new Refusal('The disk is full');
  }, FAILED);
  expect(word(status)).toEqual(['failure', 'The disk is full']);
  await status.attempt(() => {}, FAILED);
  expect(word(status)).toEqual(['news', '']);
});

test('a fault of ours is told in the words for it', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const status = new Status();
  await status.attempt(() => Promise.reject(new TypeError('x is undefined')), FAILED);
  expect(word(status)).toEqual(['failure', FAILED]);
});

test.each([
  ['a word', (status: Status) => status.say('Deleted'), ['news', 'Deleted']],
  ['a failure', (status: Status) => status.fail('Choose a song'), ['failure', 'Choose a song']],
  ['another attempt', (status: Status) => void status.attempt(() => 'Moved', FAILED), ['news', 'Moved']],
])('%s isn’t covered by the late answer of an older attempt', async (_, speak, newest) => {
  for (const end of ['resolve', 'reject'] as const) {
    const status = new Status();
    const answer = deferred();
    const older = status.attempt(async () => {
      await answer.promise;
      return 'Saved';
    }, FAILED);
    speak(status);
    await Promise.resolve();
    answer[end](new Refusal('The disk is full'));
    await older;
    expect(word(status)).toEqual(newest);
    expect(status.get().isBusy).toBe(false);
  }
});
