import { setTimeout as wait } from 'node:timers/promises';
import { expect, onTestFinished, test } from 'vitest';
import { desktopForTests } from './fixture.ts';
import { needs } from './peers/needs.ts';
import { openVenueNetwork } from './peers/network.ts';

const CHANGES = 25;

const desktop = await desktopForTests({ prepare: async () => {} });

test('while the computer joins a network, the program starts, words get to the projector and workspaces open', async (context) => {
  needs(context, 'root', 'a network namespace');
  const { booth, close } = await openVenueNetwork();
  onTestFinished(close);
  /** Each of these has the browser drop whatever it is asking for. */
  const join = async () => {
    for (let change = 0; change < CHANGES; change += 1) {
      await booth.run('ip', 'address', 'add', '10.78.0.1/24', 'dev', 'eth0');
      await wait(50);
      await booth.run('ip', 'address', 'del', '10.78.0.1/24', 'dev', 'eth0');
      await wait(50);
    }
  };

  desktop.startInside((start) => booth.enter(start));
  await Promise.all([desktop.start(), join()]);
  await desktop.createAccount();
  await desktop.choose('Blessed Assurance');
  await desktop.take();
  await Promise.all([desktop.sendProgram(), join()]);
  await desktop.projector.reads('Perfect submission, perfect delight,');
  const open = async () => {
    for (const tab of ['Library', 'Streaming', 'Lighting Control', 'Audio']) await desktop.console.open(tab);
  };
  await Promise.all([open(), join()]);
  await desktop.console.reads('Detect');
  expect(await desktop.console.words()).not.toContain('stopped working');
});
