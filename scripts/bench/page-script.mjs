import { fileURLToPath } from 'node:url';
import { build } from 'vite';
import { inPlainBrowser } from './plain-browser.mjs';

/**
 * Does the work with a quiet page of the service, in which the exports of a file of this folder are `bench`.
 * `processorSeconds` runs an expression there, and tells what that cost all threads of the pages' processes.
 * @param {string} file
 * @param {(page: import('playwright-core').Page, processorSeconds: (expression: string) => Promise<number>) => Promise<void>} work
 */
export async function withPageScript(file, work) {
  const entry = fileURLToPath(new URL(file, import.meta.url));
  const built = await build({
    configFile: false,
    logLevel: 'warn',
    build: { write: false, target: 'chrome140', lib: { entry, name: 'bench', formats: ['iife'] } },
  });
  const [bundle] = [built].flat();
  if (!bundle || !('output' in bundle)) throw new Error(`${file} was not built`);

  await inPlainBrowser(async (context, origin) => {
    const page = await context.newPage();
    await page.addInitScript(`${bundle.output[0].code}; globalThis.bench = bench;`);
    await page.goto(`${origin}manual`);
    const browser = await context.browser()?.newBrowserCDPSession();
    if (!browser) throw new Error('The browser tells no times');
    const spent = async () =>
      (await browser.send('SystemInfo.getProcessInfo')).processInfo
        .filter(({ type }) => type === 'renderer')
        .reduce((sum, { cpuTime }) => sum + cpuTime, 0);
    await work(page, async (expression) => {
      const before = await spent();
      await page.evaluate(expression);
      return (await spent()) - before;
    });
  });
}
