import { mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, onTestFinished, test } from 'vitest';
import { consoleStorageKey } from '../app/ui/lighting/model/storage-keys.ts';
import { threeCues } from '../app/ui/lighting/testing/rig.ts';
import { virtualMidi } from '../app/ui/testing/virtual-midi.ts';
import { operator } from './desktop.ts';
import { desktopForTests } from './fixture.ts';
import { needs } from './peers/needs.ts';
import { openVenueNetwork } from './peers/network.ts';
import { Olad } from './peers/olad.ts';

const desktop = await desktopForTests({ prepare: async () => {} });

test('a pad plays a cue list from the Live tab, a rehearsal moves no light, and GO past the end leaves the stage lit', async (context) => {
  needs(context, 'root', 'a network namespace');
  const network = await openVenueNetwork();
  onTestFinished(network.close);
  const olad = await Olad.open(network.stage);
  onTestFinished(() => olad.close());
  await olad.listen('sacn', 1);
  /** Each look that the node has heard, in their order. */
  const looks = () =>
    olad
      .frames(1)
      .map((slots) => slots.slice(0, 4).join(' '))
      .filter((look, place, all) => look !== all[place - 1]);
  const [dark, sermon, red, blue] = ['0 0 0 0', '255 0 0 0', '255 255 0 0', '255 0 0 255'];

  const ends = { interface: network.booth.address, destination: network.stage.address };
  const routes = [{ universe: 1, protocol: 'sacn', address: 1, priority: 100, ...ends }];
  mkdirSync(join(desktop.data, 'lighting'));
  writeFileSync(join(desktop.data, 'lighting', 'routes.json'), JSON.stringify({ routes, sourceId: 'ab'.repeat(16) }));
  desktop.startInside((start) => network.booth.enter(start));
  await desktop.start();
  await desktop.keep({ [consoleStorageKey(operator.email)]: JSON.stringify(threeCues()) });
  const desk = desktop.console;
  await desk.reads('Create Account');
  await desk.evaluate(`{
    const system = (${virtualMidi})();
    window.pads = system.plug('Booth Pads');
    navigator.requestMIDIAccess = system.request;
  }`);
  const hitPad = () => desk.evaluate('pads.play(0x90, 36, 100), pads.play(0x80, 36, 0)');
  /** As a hand would: a pad that is hit again within 150 ms has bounced. */
  async function go(): Promise<void> {
    await desk.evaluate('new Promise((resolve) => setTimeout(resolve, 200))');
    await hitPad();
  }
  await desktop.createAccount();
  await expect.poll(looks).toEqual([dark]);

  await desk.open('Lighting Control');
  await desk.open('MIDI / Connections');
  await desk.tick('Enable lighting MIDI commands');
  await desk.select('Lighting MIDI action', 'Cue GO');
  await desk.press('MIDI learn');
  await desk.reads('Listening for a MIDI button');
  await hitPad();
  await desk.reads('Mapping saved');

  await desk.open('Live');
  await go();
  await expect.poll(looks).toEqual([dark, sermon]);

  await desk.press('Rehearse cues');
  await desk.tick('Link lighting scene');
  await desk.select('Rehearsal lighting scene', 'Blue');
  await desk.press('GO · Rehearse');
  await desk.reads('Rehearsal complete');
  await desk.press('Save project');
  await desk.fill('File name', join(desktop.folder, 'Easter'));
  await desk.key('Enter');
  await desk.reads('cue links included');
  const project = readFileSync(join(desktop.folder, 'Easter.corvellan-project'), 'utf8');
  expect(project).toContain('"lightingSceneId":"blue"');
  expect(JSON.parse(project).workspace.sections['lighting-playback']).toMatchObject({ actionValue: 'go' });
  await desk.press('Close rehearsal');

  await go();
  await expect.poll(looks).toEqual([dark, sermon, red, blue]);
  await go();
  await go();
  await desk.open('Lighting Control');
  await desk.reads('No next cue; select a cue to restart');
  await go();
  const { length } = olad.frames(1);
  await expect.poll(() => olad.frames(1).length).toBeGreaterThan(length + 40);
  expect(looks()).toEqual([dark, sermon, red, blue]);

  await desktop.quit();
  await desktop.start();
  await desktop.console.open('Live');
  await desktop.console.press('Rehearse cues');
  await desktop.console.reads('Linked scene is available');
});
