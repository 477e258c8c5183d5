import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { rmSync } from 'node:fs';
import { mkdtemp } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createInterface } from 'node:readline';
import { findChromium } from '../../scripts/find-chromium.mjs';
import type { MessageBox } from '../shared/host-dialogs.ts';
import { within } from '../shared/waiting.ts';
import { boxSwitches, chromiumEnvironment } from './switches.ts';

const LAST_WORD_MS = 3000;

/** The page says through the browser's log which button was pressed. */
const ANSWER = /"corvellan-box (\d+)"/;

/**
 * A box in a browser of its own, for when the console can't show one. It needs nothing of the installation or the data
 * folder, and ends with this process. Gives the chosen button; nothing when it was closed or couldn't be shown.
 */
export async function showLoneBox(box: MessageBox): Promise<string | undefined> {
  const program = findChromium();
  const profile = await mkdtemp(join(tmpdir(), 'corvellan-box-')).catch(() => undefined);
  if (!program || !profile) return;
  const browser = spawn(
    program,
    boxSwitches(profile, `data:text/html;charset=utf-8,${encodeURIComponent(page(box))}`),
    {
      env: { ...process.env, ...chromiumEnvironment },
      stdio: ['ignore', 'ignore', 'pipe', 'pipe', 'pipe'],
    },
  );
  const clearAway = () => {
    browser.kill('SIGKILL');
    try {
      rmSync(profile, { recursive: true, force: true, maxRetries: 5 });
    } catch {
      // The system clears its temporary folder in time.
    }
  };
  process.once('exit', clearAway);
  const ended = once(browser, 'exit').catch(() => {});
  const chosen = await chosenButton(browser);
  browser.kill();
  await within(LAST_WORD_MS, ended);
  process.off('exit', clearAway);
  clearAway();
  return chosen === undefined ? undefined : box.buttons[chosen];
}

async function chosenButton({ stderr }: ChildProcess): Promise<number | undefined> {
  if (!stderr) return;
  for await (const line of createInterface(stderr)) {
    const [, number] = line.match(ANSWER) ?? [];
    if (number) return Number(number);
  }
}

const asText = (words: string) => words.replace(/[&<>"]/g, (sign) => `&#${sign.charCodeAt(0)};`);

/** In the console's colours, written out: its style sheet may be what is missing. */
function page({ message, detail = '', buttons, preferred, cancel }: MessageBox): string {
  const row = buttons.map(
    (name, index) =>
      `<button onclick="answer(${index})" ${name === preferred ? 'autofocus' : ''}>${asText(name)}</button>`,
  );
  return `<!doctype html><title>Corvellan</title>
    <style>
      body { display: flex; flex-direction: column; gap: 8px; box-sizing: border-box; height: 100vh; margin: 0;
        padding: 20px; background: #131519; color: #eceef2; font: 13px/18px Inter, system-ui, sans-serif }
      h1 { margin: 0; font-size: 17px; line-height: 24px }
      p { flex: 1; margin: 0; overflow: auto; overflow-wrap: anywhere; white-space: pre-line }
      div { display: flex; justify-content: flex-end; gap: 6px }
      button { height: 28px; padding: 0 14px; border: 1px solid #3a404b; border-radius: 6px; background: #1a1d22;
        color: inherit; font: inherit }
      button:focus { outline: 2px solid #5b8cff }
    </style>
    <h1>${asText(message)}</h1><p>${asText(detail)}</p><div>${row.join('')}</div>
    <script>
      moveTo(screen.availLeft + (screen.availWidth - outerWidth) / 2, screen.availTop + (screen.availHeight - outerHeight) / 3);
      const answer = (index) => console.log('corvellan-box ' + index);
      addEventListener('keydown', ({ key }) => key === 'Escape' && answer(${buttons.indexOf(cancel)}));
    </script>`;
}
