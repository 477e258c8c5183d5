// `npm start`: sets up what is missing, builds what changed, and opens the program.
import { buildChanges } from './build-changes.mjs';
import { findChromium, hasScreen } from './find-chromium.mjs';
import { prepare } from './setup.mjs';

await prepare({ for: hasScreen ? 'start' : 'serve' });
await buildChanges();

const opensWindows = hasScreen && findChromium();
if (!opensWindows) {
  console.log(
    `${hasScreen ? 'Without Chromium' : 'Without a screen'} the console opens in a browser, at this address:`,
  );
}
await import(
  new URL(opensWindows ? '../build/keeper.js' : '../build/runtime/service/service.js', import.meta.url).href
);
