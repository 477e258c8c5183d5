import { expect, test } from 'vitest';
import { desktopForTests } from './fixture.ts';

const desktop = await desktopForTests();

/** Notes down in the page whatever opens a sound device or asks a person for camera, microphone or screen. */
const watch = `
  window.asked = [];
  const note = (name, call) => new Proxy(call, {
    apply: (...how) => (asked.push(name), Reflect.apply(...how)),
    construct: (...how) => (asked.push(name), Reflect.construct(...how)),
  });
  window.AudioContext = note('AudioContext', AudioContext);
  for (const name of ['getUserMedia', 'getDisplayMedia'])
    navigator.mediaDevices[name] = note(name, navigator.mediaDevices[name]);
`;

/** Each of these views brings a style sheet of its own name. */
const views = ['audio-workspace', 'multitrack-recorder-panel', 'song-studio', 'stage-room-builder'];
const loadedViews = () =>
  desktop.console.evaluate<string[]>(`${JSON.stringify(views)}.filter((name) =>
    document.querySelector('link[rel="stylesheet"][href*="/' + name + '-"]'))`);

test('whoever only shows words loads no mixer, no song studio and no stage, and is asked for nothing', async () => {
  const { console, projector } = desktop;
  await console.prepare(watch);
  await console.reload();
  await console.reads('Preview + Program');
  await desktop.sendProgram();
  await desktop.choose('Blessed Assurance');
  await desktop.take();
  await projector.reads('Perfect submission');
  await console.open('Library');
  await console.reads('Verse + Chorus Builder');
  await console.open('Live');
  // What loads ahead does so once the page is idle.
  await console.evaluate('new Promise((resolve) => setTimeout(() => requestIdleCallback(resolve), 2000))');
  expect(await loadedViews()).toEqual([]);
  expect(await console.evaluate('asked')).toEqual([]);

  await console.open('Audio');
  await expect.poll(loadedViews).toContain('audio-workspace');
  await console.press('Recorder');
  await expect.poll(loadedViews).toContain('song-studio');
  await console.open('Lighting Control');
  await expect.poll(loadedViews).toEqual(views);
});
