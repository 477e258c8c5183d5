import { expect, test, vi } from 'vitest';
import { openConsole } from '../windows/testing/open-console.ts';
import { captureRequests } from './capture/capture-requests.ts';
import { WindowsAudio } from './capture/windows-audio.ts';
import { MultitrackRecorder } from './multitrack-recorder.ts';
import { multitrackRequests } from './multitrack-requests.ts';
import { Vst3Manager } from './vst3/vst3-manager.ts';
import { vst3Requests } from './vst3/vst3-requests.ts';

const noPlugins = () => new Vst3Manager({ integrityRoot: '', catalogFile: '', roots: [], blockMs: 200 });

const handlers = {
  capture: captureRequests(new WindowsAudio(''), { request: async () => false }),
  multitrack: multitrackRequests(new MultitrackRecorder(), { choose: async () => undefined }),
  vst3: vst3Requests(noPlugins(), new Map()),
};

test.each([
  ['capture', { op: 'asio-panel' }, 'Audio input permission denied'],
  ['capture', { op: 'read', token: 'short' }, 'Invalid capture session'],
  ['capture', { op: 'mute', token: 'a'.repeat(32) }, 'Invalid capture action'],
  ['multitrack', {}, 'Unavailable'],
  ['multitrack', { op: 'erase' }, 'Invalid recorder action'],
  ['multitrack', { op: 'restore-playback', file: 'x'.repeat(4097) }, 'Invalid saved take'],
  ['vst3', { op: 'editor-dock', windowKey: 'corvellan-audio-fx-gone' }, 'Effect window unavailable'],
] as const)('%s refuses case %#', async (name, request, refusal) => {
  await expect(handlers[name](request, await openConsole())).rejects.toThrow(refusal);
});

test('a recording folder that has gone is told in words, not in the system’s code', async () => {
  const recorder = Object.assign(new MultitrackRecorder(), { directory: '/nowhere/stick' });
  const start = { op: 'start', sampleRate: 48_000, tracks: [{ id: 'vox', name: 'Vox', channels: 1 }] };
  const starting = multitrackRequests(recorder, { choose: async () => undefined })(start, await openConsole());
  await expect(starting).rejects.toThrow('The folder isn’t there any more');
});

test('an editor docks into our own window, whichever the page names', async () => {
  const window = Object.assign(await openConsole(), { handle: 4194307 });
  const plugins = noPlugins();
  const request = vi.spyOn(plugins, 'request').mockResolvedValue(true);
  await vst3Requests(plugins, new Map())({ op: 'editor-dock', parent: '1' }, window);
  expect(request).toHaveBeenCalledWith({ op: 'editor-dock', parent: '4194307' });
});

test('a page that goes elsewhere while the operator is asked captures nothing', async () => {
  const window = await openConsole();
  const permissions = { request: () => window.load('https://example.org/').then(() => true) };
  const starting = captureRequests(new WindowsAudio(''), permissions)({ op: 'start' }, window);
  await expect(starting).rejects.toThrow('Audio input permission denied');
});
