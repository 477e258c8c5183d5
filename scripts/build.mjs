// Builds everything that runs: the interface, the host, its helpers and the scripts that the host gives to pages.
import { rm } from 'node:fs/promises';
import { fileURLToPath } from 'node:url';
import react from '@vitejs/plugin-react';
import { build } from 'vite';
import { installBackgrounds } from './backgrounds/install.mjs';
import { noteSources } from './build-changes.mjs';
import { nativePackages, pages, processors, programs, publicPages } from './build-lists.mjs';
import { buildHelpers, checks, writeInventory } from './build-runtime.mjs';
import { installFixtureCatalog } from './fixtures/install.mjs';
import { installLuts } from './luts/install.mjs';
import { noteBundled, writeNotices } from './notices.mjs';
import { installSongPack } from './song-pack/install.mjs';
import { installVision } from './vision/install.mjs';

const root = fileURLToPath(new URL('..', import.meta.url));

// Whoever builds, tests included, gets what people run.
process.env.NODE_ENV = 'production';

/** @type {import('vite').InlineConfig} */
const quiet = {
  configFile: false,
  logLevel: 'warn',
  root,
  plugins: [noteBundled()],
  worker: { plugins: () => [noteBundled()], rollupOptions: { checks } },
};

/** One script without imports, under a name that stays. @param {string} entry @param {string} file in `build/` */
const buildScript = (entry, file) =>
  build({
    ...quiet,
    build: {
      outDir: `${root}build`,
      emptyOutDir: false,
      target: 'chrome140',
      lib: { entry: root + entry, name: 'script', formats: ['iife'], fileName: () => file },
      rollupOptions: { checks },
    },
  });

const noteBuilt = noteSources();
await rm(`${root}build`, { recursive: true, force: true });
await Promise.all([
  buildHelpers(`${root}build/runtime`),
  installLuts(`${root}build/ui/shared-luts`),
  installFixtureCatalog(`${root}build/ui/ofl`),
  installVision(`${root}build/ui/vision`),
  installSongPack(`${root}build/ui/audio/song-pack`),
  buildScript('app/ui/video/engine/person-worker.ts', 'ui/vision/person-worker.js'),
  installBackgrounds({ shipped: `${root}build/ui/shared-backgrounds`, offered: `${root}build/background-packs` }),
  build({
    ...quiet,
    root: `${root}app/ui`,
    plugins: [react(), noteBundled()],
    build: {
      outDir: `${root}build/ui`,
      target: 'chrome140',
      sourcemap: true,
      // The console comes as one file of this size; so does the 3D stage, and loads only with its view.
      chunkSizeWarningLimit: 900,
      emptyOutDir: false,
      rollupOptions: {
        // Every workspace is loaded alike, also the one that the console's file holds.
        checks: { ...checks, ineffectiveDynamicImport: false },
        input: [...pages, ...publicPages].map((page) => `${root}app/ui/${page}.html`),
      },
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
        checks,
        input: Object.fromEntries(Object.entries(programs).map(([name, path]) => [name, root + path])),
        output: { entryFileNames: '[name].js', chunkFileNames: 'shared/[name]-[hash].js' },
      },
    },
    ssr: { noExternal: true, external: nativePackages },
  }),
  // It runs before the page's own scripts.
  buildScript('app/bridge/desktop-bridge.ts', 'desktop-bridge.js'),
  ...processors.map((name) => buildScript(`app/ui/audio/${name}-worklet.ts`, `ui/audio/${name}-worklet.js`)),
]);
await writeNotices(`${root}build/ui`);
await writeInventory(`${root}build/runtime`);
noteBuilt();
