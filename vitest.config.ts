import react from '@vitejs/plugin-react';
import { playwright } from '@vitest/browser-playwright';
import { defineConfig } from 'vitest/config';
import { findChromium } from './scripts/find-chromium.mjs';

/** How long a test waits for what must come: a build machine may be busy with others. */
const patience = { timeout: 30_000 };
const testTimeout = 90_000;

/** Models, operations, the host and the service in Node; pictures, sound and views in a browser; whole services last. */
export default defineConfig({
  test: {
    // A busy computer takes minutes to open a browser for each of its cores. Heard here only, not inside a project.
    browser: { connectTimeout: 300_000 },
    projects: [
      {
        test: {
          name: 'node',
          sequence: { groupOrder: 0 },
          testTimeout,
          hookTimeout: testTimeout,
          expect: { poll: patience },
          include: ['app/**/*.test.ts', 'helpers/**/*.test.ts', 'scripts/**/*.test.ts'],
          exclude: ['**/*.browser.test.*', '**/node_modules/**'],
        },
      },
      {
        plugins: [react()],
        // With the build, not with the packages: worktrees may share those, and would bundle over one another.
        cacheDir: 'build/vite',
        test: {
          name: 'browser',
          sequence: { groupOrder: 1 },
          testTimeout,
          hookTimeout: testTimeout,
          expect: { poll: patience },
          include: ['app/ui/**/*.browser.test.{ts,tsx}'],
          browser: {
            enabled: true,
            headless: true,
            screenshotFailures: false,
            provider: playwright({
              launchOptions: {
                executablePath: findChromium(),
                args: ['--disable-gpu', '--enable-unsafe-swiftshader', '--disable-background-networking'],
              },
            }),
            instances: [{ browser: 'chromium' }],
          },
        },
      },
      {
        test: {
          name: 'e2e',
          sequence: { groupOrder: 2 },
          expect: { poll: patience },
          include: ['e2e/**/*.e2e.ts'],
          fileParallelism: false,
          testTimeout: 180_000,
          hookTimeout: 180_000,
        },
      },
    ],
  },
});
