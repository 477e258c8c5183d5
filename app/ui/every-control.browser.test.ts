import { expect, onTestFinished, test, vi } from 'vitest';
import { page } from 'vitest/browser';
import { sameContent } from '../shared/keep.ts';
import { areas } from './areas.ts';
import { programState } from './program/model/derived.ts';
import { takeSelected } from './program/operations/take.ts';
import { addCueToPlaylist } from './queue/operations/cues.ts';
import { controlLabel, isInput, isListBox, isTextArea, setControlValue } from './shell/engine/controls.ts';
import { createMemoryStore } from './shell/engine/memory-storage.ts';
import { workspaceIds } from './shell/model/workspace.ts';
import { changeWorkspace } from './shell/operations/workspace.ts';
import { drawConsole } from './testing/draw-console.tsx';
import stored from './testing/releases/0.1.0.corvellan-store?raw';

/** What reaches the audience at a press. Each says so where it stands. */
const onAir: Readonly<Record<string, readonly string[]>> = {
  '': [
    'Take Live',
    'TAKE',
    'Previous live lyric lines',
    'Next live lyric lines',
    'Fade to black',
    'Clear screen',
    'Clean stream: words hidden',
  ],
  'live-playlist': ['Playlist', 'Layer'],
  'live-preview': [
    ...['Lines per scroll', 'Heaven Clouds #', 'Golden Heaven #', 'Motion Library', 'Color #', 'Speed', 'Intensity'],
    ...['Background color grading enabled', 'Background color grading Strength', 'Paste', 'Reset all'],
    'Background color grading Strength value',
  ],
  'live-text': [
    ...['B', 'I', 'AA', 'Align', 'Text size'],
    ...['Song font', 'Song text color', 'Scripture font', 'Scripture text color'],
  ],
  'live-layers': ['Clean stream feed'],
  'library-imports': ['Worship lyrics over camera', 'Bible full screen', 'Pastor lower third', 'Offering announcement'],
};

const isListed = (name: string): boolean =>
  Object.entries(onAir).some(([panel, labels]) =>
    labels.some((label) => name === (panel ? `${panel}: ${label}` : label)),
  );

/** What an operator can read of that. */
const saysSo = /Program|[Oo]n air|Take Live|LIVE|TAKE|Fade to black|Clear screen/;

const CONTROLS = 'button, input:not([type="file"]), select, textarea, summary';
/** Menus and dialogs are opened, and closed again. */
const POPUPS = 'dialog, [role="dialog"], [role="alertdialog"], [role="menu"]';
const ROWS = 'li, tr, [role="row"], [role="listitem"]';

/** Letters of a group that may be its heading. */
const HEADING = 80;

const tick = () => new Promise((done) => setTimeout(done));
/** Long enough for a workspace that was restored to be on the page again. */
const drawn = () => new Promise((done) => setTimeout(done, 50));

/** What a hand does to it. */
function press(control: HTMLElement): void {
  if (isListBox(control)) {
    const other = [...control.options].find(({ disabled, selected }) => !disabled && !selected);
    if (other) setControlValue(control, other.value);
  } else if (isTextArea(control)) {
    Reflect.set(HTMLTextAreaElement.prototype, 'value', `${control.value} x`, control);
    control.dispatchEvent(new Event('input', { bubbles: true }));
  } else if (!isInput(control) || ['checkbox', 'radio', 'button', 'submit'].includes(control.type)) {
    control.click();
  } else if (control.type === 'range' || control.type === 'number') {
    const [at, step] = [control.valueAsNumber || 0, Number(control.step) || 1];
    const isFull = control.max !== '' && at + step > Number(control.max);
    setControlValue(control, String(isFull ? at - step : at + step));
  } else {
    setControlValue(control, control.type === 'color' ? '#123456' : `${control.value}1`);
  }
}

/** On the control, over it, and at the head of the groups that it stands in. */
function wordsAround(control: HTMLElement): string {
  const words = [controlLabel(control), control.title, control.textContent];
  for (let group = control.parentElement; group && !group.dataset.panel; group = group.parentElement) {
    words.push(group.firstElementChild?.textContent.slice(0, HEADING) ?? '');
  }
  return words.join(' ');
}

/** Of a long list two entries stand for all, and the edges and buttons of one panel for those of the others. */
function nameOf(control: HTMLElement): string | undefined {
  const isBeyondSecond = (one: Element) =>
    [...(one.parentElement?.children ?? [])].filter(({ className }) => className === one.className).indexOf(one) > 1;
  const row = control.closest(ROWS);
  const siblings = control.parentElement?.childElementCount ?? 0;
  if ((row && isBeyondSecond(row)) || (siblings > 16 && isBeyondSecond(control))) return undefined;
  const label = controlLabel(control).replace(/\d+/g, '#');
  const [verb] = /^(Resize|Minimize|Hide|Show) (?=[A-Z])/.exec(label) ?? [];
  const panel = control.closest<HTMLElement>('[data-panel]')?.dataset.panel;
  return verb?.trim() ?? (panel ? `${panel}: ${label}` : label);
}

function closePopups(): void {
  for (const popup of document.querySelectorAll(POPUPS)) {
    if (popup instanceof HTMLDialogElement && popup.open) popup.close();
    popup.dispatchEvent(new KeyboardEvent('keydown', { key: 'Escape', bubbles: true, cancelable: true }));
  }
}

/** All that a first start can't know, with a song on Program and another one in Preview. */
function openFilled() {
  const email = /auto-resume:([^"]+)"/.exec(stored)?.[1] ?? '';
  const shell = drawConsole(areas, createMemoryStore(JSON.parse(stored.replaceAll(email, 'ruth@church.test'))));
  const song = { reference: '', content: [...'ABCDEFGHIJKL'].join('\n'), type: 'song' } as const;
  shell.run(addCueToPlaylist, { ...song, title: 'Hymn' });
  shell.run(takeSelected);
  shell.run(addCueToPlaylist, { ...song, title: 'Psalm' });
  return shell;
}

const canBePressed = (one: HTMLElement): boolean =>
  one.isConnected && one.checkVisibility() && !one.matches(':disabled, [aria-disabled="true"]') && !one.closest(POPUPS);

test.each(workspaceIds)(
  'every control of %s can be pressed, and only those that say so reach the audience',
  async (workspace) => {
    await page.viewport(1600, 1000);
    const failures: string[] = [];
    let underHand = '';
    vi.spyOn(console, 'error').mockImplementation((...words) => {
      const sentence = words.map(String).join(' ');
      if (!sentence.includes('does not answer')) failures.push(`${underHand}: ${sentence.slice(0, 300)}`);
    });
    // Nothing leaves the page.
    vi.spyOn(window, 'fetch').mockRejectedValue(new TypeError('Failed to fetch'));
    vi.spyOn(window, 'open').mockReturnValue(null);
    vi.spyOn(HTMLAnchorElement.prototype, 'click').mockReturnValue();
    // Pictures that nobody looks at would take most of the time.
    vi.spyOn(window, 'requestAnimationFrame').mockImplementation((draw) =>
      window.setTimeout(() => draw(performance.now()), 200),
    );
    vi.spyOn(window, 'cancelAnimationFrame').mockImplementation((frame) => clearTimeout(frame));
    document.body.style.opacity = '0';
    onTestFinished(() => {
      document.body.style.opacity = '';
      vi.restoreAllMocks();
    });

    const shell = openFilled();
    shell.run((state) => changeWorkspace(state, { active: workspace, hiddenWindows: [], minimizedWindows: [] }));
    // The view comes with the next drawing, and may say then that it is being opened.
    await new Promise((done) => setTimeout(done, 300));
    const { tab } = areas.find((area) => area.workspace?.id === workspace)?.workspace ?? {};
    await expect.element(page.getByText(`Opening ${tab}`, { exact: true })).not.toBeInTheDocument();
    const filled = shell.state;
    const seen = programState(filled);
    // Live has the frame around it too, which is the same in all of them.
    const within = workspace === 'live' ? document : (document.querySelector('main') ?? document);
    const pressed = new Set<string | undefined>([undefined]);
    const found = new Map<string, string>();
    const fresh = () =>
      [...within.querySelectorAll<HTMLElement>(CONTROLS)].filter(
        (one) => !pressed.has(nameOf(one)) && canBePressed(one),
      );

    async function pressAll(): Promise<void> {
      for (let controls = fresh(); controls.length > 0; controls = fresh()) {
        for (const control of controls) {
          const name = nameOf(control);
          if (name === undefined || pressed.has(name) || !canBePressed(control)) continue;
          const words = wordsAround(control);
          underHand = name;
          pressed.add(name);
          press(control);
          await tick();
          if (!sameContent(programState(shell.state), seen)) found.set(name, words);
          closePopups();
          shell.run(() => ({ state: filled }));
          for (const drawer of within.querySelectorAll<HTMLDetailsElement>('details:not([open])')) drawer.open = true;
        }
        await drawn();
      }
    }

    await pressAll();
    // What lies behind a tab is there only while that is chosen.
    for (const { id } of [...document.querySelectorAll('main [role="tab"]')].filter(({ id }) => id)) {
      document.getElementById(id)?.click();
      await drawn();
      await pressAll();
    }
    expect(failures).toEqual([]);
    if (workspace === 'live') expect([...found.keys()]).toContain('TAKE');
    expect([...found.keys()].filter((name) => !isListed(name))).toEqual([]);
    expect([...found].filter(([, words]) => !saysSo.test(words))).toEqual([]);
  },
  180_000,
);
