import { spawn } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { chromium } from 'playwright-core';
import { findChromium } from '../find-chromium.mjs';

const root = fileURLToPath(new URL('../..', import.meta.url));

/**
 * Does the work with a browser and a service of its own. The origin ends in a slash.
 * @param {(browser: import('playwright-core').BrowserContext, origin: string) => Promise<void>} work
 */
export async function inPlainBrowser(work) {
  const folder = mkdtempSync(join(tmpdir(), 'corvellan-bench-'));
  const service = spawn(process.execPath, ['build/runtime/service/service.js'], {
    cwd: root,
    env: { ...process.env, PORT: '0', CORVELLAN_DATA: join(folder, 'data') },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const greeting = String(await new Promise((resolve) => service.stdout.once('data', resolve)));
  const origin = `${/http:\S+/.exec(greeting)?.[0]}/`;

  const browser = await chromium.launchPersistentContext(join(folder, 'browser'), {
    executablePath: findChromium(),
    // Without a graphics processor: whoever has one is faster.
    args: ['--no-sandbox', '--disable-gpu', '--enable-unsafe-swiftshader'],
    viewport: { width: 1920, height: 1080 },
  });

  try {
    await work(browser, origin);
  } finally {
    await browser.close();
    service.kill();
    rmSync(folder, { recursive: true, force: true });
  }
}
