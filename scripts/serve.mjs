// `npm run serve`: the service alone. Any browser of this computer opens the console at the address that it prints.
import { buildChanges } from './build-changes.mjs';
import { prepare } from './setup.mjs';

await prepare({ for: 'serve' });
await buildChanges();
await import(new URL('../build/runtime/service/service.js', import.meta.url).href);
