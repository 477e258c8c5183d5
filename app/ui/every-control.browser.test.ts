import { expect, onTestFinished, test } from 'vitest';
import { page } from 'vitest/browser';
import { sameContent } from '../shared/keep.ts';
import { areas } from './areas.ts';
import { programState } from './program/model/derived.ts';
import { workspaceIds } from './shell/model/workspace.ts';
import { changeWorkspace } from './shell/operations/workspace.ts';
import { drawConsole } from './testing/draw-console.tsx';
import { beginToSing, filledStore, playAlone } from './testing/filled-console.ts';
import {
  canBePressed,
  closePopups,
  controlName,
  controlsIn,
  isOneOfMany,
  POPUPS,
  press,
  reachesAudience,
  wordsAround,
} from './testing/hand.ts';

const nameOf = (control: HTMLElement) => (isOneOfMany(control) ? undefined : controlName(control));

const tick = () => new Promise((done) => setTimeout(done));
/** Long enough for a workspace that was restored to be on the page again. */
const drawn = () => new Promise((done) => setTimeout(done, 50));

/** What an operator can read of what reaches the audience. */
const saysSo = /Program|[Oo]n air|Take Live|LIVE|TAKE|Fade to black|Clear screen/;

test.each(workspaceIds)(
  'every control of %s can be pressed, and only those that say so reach the audience',
  async (workspace) => {
    await page.viewport(1600, 1000);
    const failures: string[] = [];
    let underHand = '';
    onTestFinished(playAlone((problem) => failures.push(`${underHand}: ${problem}`)));

    const shell = drawConsole(areas, filledStore());
    beginToSing(shell);
    shell.run((state) => changeWorkspace(state, { active: workspace, hiddenWindows: [], minimizedWindows: [] }));
    // The view comes after the frame, and may say then that it is being opened.
    await expect.element(page.getByRole('main')).toBeInTheDocument();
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
      controlsIn(within).filter((one) => !pressed.has(nameOf(one)) && canBePressed(one) && !one.closest(POPUPS));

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
    expect([...found.keys()].filter((name) => !reachesAudience(name))).toEqual([]);
    expect([...found].filter(([, words]) => !saysSo.test(words))).toEqual([]);
  },
  180_000,
);
