// Builds everything that runs: the interface, the host, its helpers and the scripts that the host gives to pages.
import { rm } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import react from '@vitejs/plugin-react';
import { build } from 'vite';
import { installBackgrounds } from './backgrounds/install.mjs';
import { noteSources } from './build-changes.mjs';
import { buildHelpers, writeInventory } from './build-runtime.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));

/** Programs that Node runs. A native library stays outside its bundle. */
const programs = {
  keeper: 'app/keeper.ts',
  main: 'app/main.ts',
  'runtime/service/service': 'helpers/service/service.ts',
};

// Whoever builds, tests included, gets what people run.
process.env.NODE_ENV = 'production';

/** @type {import('vite').InlineConfig} */
const quiet = { configFile: false, logLevel: 'warn', root };

const noteBuilt = noteSources();
await rm(`${root}build`, { recursive: true, force: true });
await Promise.all([
  buildHelpers(`${root}build/runtime`),
  installBackgrounds({ shipped: `${root}build/ui/shared-backgrounds`, offered: `${root}build/background-packs` }),
  build({
    ...quiet,
    root: `${root}app/ui`,
    plugins: [react()],
    build: {
      outDir: `${root}build/ui`,
      target: 'chrome140',
      sourcemap: true,
      emptyOutDir: false,
      rollupOptions: { input: ['index', 'manual', 'kit', 'looks'].map((page) => `${root}app/ui/${page}.html`) },
    },
  }),
  build({
    ...quiet,
    build: {
      ssr: true,
      outDir: `${root}build`,
      emptyOutDir: false,
      target: 'node20',
      sourcemap: true,
      rollupOptions: {
        input: Object.fromEntries(Object.entries(programs).map(([name, path]) => [name, root + path])),
        output: { entryFileNames: '[name].js', chunkFileNames: 'shared/[name]-[hash].js' },
      },
    },
    ssr: { noExternal: true, external: ['libsql', 'abstract-socket'] },
  }),
  build({
    ...quiet,
    build: {
      outDir: `${root}build`,
      emptyOutDir: false,
      target: 'chrome140',
      // One script without imports: it runs before the page's own.
      lib: {
        entry: `${root}app/bridge/desktop-bridge.ts`,
        name: 'bridge',
        formats: ['iife'],
        fileName: () => 'desktop-bridge.js',
      },
    },
  }),
]);
await writeInventory(`${root}build/runtime`);
noteBuilt();
