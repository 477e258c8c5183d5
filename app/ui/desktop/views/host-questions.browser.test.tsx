/*
 * Tries out the dialogs that put the host's questions to the user: a message box alone, the queue
 * behind a fake bridge, and the file dialog over a small folder tree in memory. The tests use real
 * clicks and keys, because what they check depends on focus, on click counts and on what is drawn
 * between two presses.
 */
import { expect, test, vi } from 'vitest';
import { page, userEvent } from 'vitest/browser';
import type { DesktopBridge } from '../../../shared/bridge.ts';
import type { FileChoice, FolderListing, MessageBox } from '../../../shared/host-dialogs.ts';
import { Refusal } from '../../../shared/refusal.ts';
import { draw } from '../../testing/draw.ts';
import { FileDialog } from './file-dialog.tsx';
import { HostQuestions } from './host-questions.tsx';
import { MessageBoxDialog } from './message-box-dialog.tsx';

test('a double click answers one question, and leaves the next to be read', async () => {
  const answers: string[] = [];
  const question = (device: string) => {
    const box: MessageBox = {
      kind: 'question',
      message: device,
      buttons: ['Allow', 'No'],
      preferred: 'No',
      cancel: 'No',
    };
    // show is assigned further down, after the first question is built. That works because this
    // function runs no sooner than the first click.
    const onAnswer = (button: string) => {
      answers.push(`${device}: ${button}`);
      show(question('Camera'));
    };
    // The key makes the Camera box a new component instead of the Microphone box with other words.
    return <MessageBoxDialog key={device} box={box} onAnswer={onAnswer} />;
  };
  const show = draw(question('Microphone'));
  // The delay spreads the double click out, so that the Camera box can take the place before the
  // second click is done. That click counts as 2 and is ignored, so one answer is left.
  await page.getByRole('button', { name: 'Allow' }).dblClick({ delay: 100 });
  expect(answers).toEqual(['Microphone: Allow']);
});

test('a question that has become pointless goes, and whoever asked another still gets an answer', async () => {
  const doors = new Map<string, (value?: unknown) => unknown>();
  const answer = (name: string, door: (value?: unknown) => unknown) => {
    // Keeps the handlers by name, so that the test can call them as the host would.
    doors.set(name, door);
    return () => {};
  };
  draw(<HostQuestions bridge={{ answer } as unknown as DesktopBridge} />);
  const ask = (message: string) =>
    doors.get('message-box')?.({ kind: 'question', message, buttons: ['No', 'Yes'], preferred: 'No', cancel: 'No' });
  // This answer is not awaited: withdrawing a box takes it off the queue without settling its
  // promise.
  ask('Wait?');
  const allowed = ask('Allow?');
  await expect.element(page.getByRole('dialog', { name: 'Wait?' })).toBeVisible();
  doors.get('withdraw-questions')?.('Wait?');
  await page.getByRole('dialog', { name: 'Allow?' }).getByRole('button', { name: 'Yes' }).click();
  expect(await allowed).toBe('Yes');
});

/**
 * Folders by path, with the names in them. A name with a dot is a file, one without is a folder.
 */
const disk: Readonly<Record<string, readonly string[]>> = {
  '/church': ['Youth', 'Advent.show', 'Easter.show'],
  '/church/Youth': ['Camp.show'],
};

async function folders(request: { readonly path: string }): Promise<FolderListing> {
  // Paths may come with a slash at the end: "/church/Youth/" finds the same names as
  // "/church/Youth". "/church/Yuoth/" finds none and is refused.
  const path = request.path.replace(/\/$/, '');
  const names = disk[path];
  if (!names) throw new Refusal('This folder can’t be opened');
  const entries = names.map((name) => ({ name, path: `${path}/${name}`, isFolder: !name.includes('.') }));
  return { path, parent: '/church', entries };
}

async function drawDialog(purpose: FileChoice['purpose']) {
  const onAnswer = vi.fn();
  const filter = { name: 'show', extension: 'show' };
  const choice = { purpose, title: 'Shows', filter, folder: '/church', name: '', places: [] };
  draw(<FileDialog choice={choice} folders={folders} onAnswer={onAnswer} />);
  // Keys go to whatever has the focus, so the tests start once the list is drawn and the name
  // field is ready.
  await expect.element(page.getByRole('option', { name: 'Youth' })).toBeVisible();
  await expect.element(page.getByLabelText('File name')).toHaveFocus();
  return onAnswer;
}

test('the keys alone lead into a folder, out again, and to a file', async () => {
  const onAnswer = await drawDialog('open');
  // Home marks Youth, the first entry, wherever ArrowDown has led, and Enter opens it.
  await userEvent.keyboard('{ArrowDown}{Home}{Enter}');
  await expect.element(page.getByRole('option', { name: 'Camp.show' })).toBeVisible();
  await userEvent.keyboard('{Backspace}');
  await expect.element(page.getByRole('option', { name: 'Easter.show' })).toBeVisible();
  // End marks Easter.show, ArrowUp goes one back to Advent.show, and Enter answers with its path.
  await userEvent.keyboard('{End}{ArrowUp}{Enter}');
  expect(onAnswer).toHaveBeenCalledExactlyOnceWith('/church/Advent.show');
});

test.each([
  ['open', 'Eastre', 'There is no “Eastre.show” in this folder', 'Easter', '/church/Easter.show'],
  ['save', 'Yuoth/New', 'There is no folder /church/Yuoth/', 'Youth/New', '/church/Youth/New.show'],
] as const)('to %s, a slip is said in the dialog and can be mended', async (purpose, slip, problem, meant, path) => {
  const onAnswer = await drawDialog(purpose);
  await userEvent.keyboard(`${slip}{Enter}`);
  await expect.element(page.getByText(problem)).toBeVisible();
  await page.getByLabelText('File name').fill(meant);
  await userEvent.keyboard('{Enter}');
  // The answer may come a little after the key, hence the polling. Comparing the whole list of
  // calls also shows that the slip gave no answer.
  await expect.poll(() => onAnswer.mock.calls).toEqual([[path]]);
});
