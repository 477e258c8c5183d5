/*
 * Tests the request handlers by calling them directly with a request and a window of the in-memory
 * platform, without a browser. A table covers refusals. Tests after it cover what can change while
 * an answer is pending, such as a page that navigates, reloads or ends. Fakes and spies show which
 * calls came through.
 */
import { expect, test, vi } from 'vitest';
import { AgentControl } from '../agent-control.ts';
import { ORIGIN } from '../asset-router.ts';
import { ConsolePage } from '../console-page.ts';
import { MultitrackRecorder } from '../multitrack-recorder.ts';
import { createMemoryPlatform, type MemoryWindow } from '../platform/memory.ts';
import { PtzCameras } from '../ptz-cameras.ts';
import { PtzVideo } from '../ptz-video.ts';
import { Vst3Manager } from '../vst3-manager.ts';
import { WindowsAudio } from '../windows-audio.ts';
import { agentRequests, agentWorkspace } from './agents.ts';
import { cameraVideoRequests, guardCameras, ptzRequests } from './cameras.ts';
import { guestInvitationRequests } from './guest-invitation.ts';
import { captureRequests, multitrackRequests, vst3Requests } from './sound.ts';

async function openConsole(): Promise<MemoryWindow> {
  const window = await createMemoryPlatform().openMainWindow({ width: 1, height: 1, title: '' });
  await window.load(`${ORIGIN}/`);
  return window;
}

/**
 * The join value has 36 characters, a dot and 64 more. The table's 'Invalid invitation' cases each
 * change one thing about this address.
 */
const invitation = `${ORIGIN}/guest?join=${'a1-'.repeat(12)}.${'B2'.repeat(32)}`;

/**
 * Built once and shared by the table's cases. The fakes say no or give nothing; the opener for
 * `share` fails with 'Opened', so an address that got past the checks would show up as the wrong
 * message.
 */
const handlers = {
  ptz: ptzRequests(new PtzCameras(), new PtzVideo()),
  agents: agentRequests(new AgentControl({ read: async () => undefined, execute: async () => {} })),
  capture: captureRequests(new WindowsAudio(), { request: async () => false }),
  multitrack: multitrackRequests(new MultitrackRecorder(), { choose: async () => undefined }),
  vst3: vst3Requests(new Vst3Manager(), new Map()),
  share: guestInvitationRequests(() => Promise.reject(new Error('Opened'))),
};

// Some cases sit on the edge of a check: 4097 characters are one more than a saved take's path may
// have, and 32 are just enough for 'mute' to pass as a token and fail as an action.
test.each([
  ['ptz', { op: 'list', name: 'x'.repeat(8192) }, 'PTZ control unavailable.'],
  ['ptz', 'list', 'PTZ control unavailable.'],
  ['agents', { op: 'start' }, 'Invalid agent action'],
  ['agents', { op: 'enable' }, 'Open a signed-in Corvellan workspace first'],
  ['capture', { op: 'asio-panel' }, 'Audio input permission denied'],
  ['capture', { op: 'read', token: 'short' }, 'Invalid capture session'],
  ['capture', { op: 'mute', token: 'a'.repeat(32) }, 'Invalid capture action'],
  ['multitrack', {}, 'Unavailable'],
  ['multitrack', { op: 'erase' }, 'Invalid recorder action'],
  ['multitrack', { op: 'restore-playback', file: 'x'.repeat(4097) }, 'Invalid saved take'],
  ['vst3', { op: 'editor-dock', windowKey: 'corvellan-audio-fx-gone' }, 'Effect window unavailable'],
  ['share', { kind: 'fax', url: invitation }, 'Unavailable'],
  ['share', { kind: 'sms', url: `${invitation}&next=1` }, 'Invalid invitation'],
  ['share', { kind: 'sms', url: `${invitation}#part` }, 'Invalid invitation'],
  ['share', { kind: 'sms', url: invitation.replace('/guest', '/admin') }, 'Invalid invitation'],
  ['share', { kind: 'sms', url: invitation.replace(ORIGIN, 'https://example.org') }, 'Invalid invitation'],
] as const)('%s refuses case %#', async (name, request, refusal) => {
  // `rejects` needs a promise: a handler that threw at once would end the test before `expect` saw
  // it.
  await expect(handlers[name](request, await openConsole())).rejects.toThrow(refusal);
});

test('an invitation goes to the mail program as the body of a draft', async () => {
  const open = vi.fn(async (_: string) => true);
  await guestInvitationRequests(open)({ kind: 'email', url: invitation }, await openConsole());
  // `searchParams` undoes the escaping, so the body is compared as the plain address.
  expect(new URL(open.mock.calls[0]?.[0] ?? '').searchParams.get('body')).toBe(invitation);
});

test('an editor docks into our own window, whichever the page names', async () => {
  const window = Object.assign(await openConsole(), { handle: 4194307 });
  const plugins = new Vst3Manager();
  const request = vi.spyOn(plugins, 'request').mockResolvedValue(true);
  await vst3Requests(plugins, new Map())({ op: 'editor-dock', parent: '1' }, window);
  expect(request).toHaveBeenCalledWith({ op: 'editor-dock', parent: '4194307' });
});

test('a page that goes elsewhere while the operator is asked captures nothing', async () => {
  const window = await openConsole();
  // The answer is yes, but the window has left by then, so the refusal must come from looking at
  // its address after the question.
  const permissions = { request: () => window.load('https://example.org/').then(() => true) };
  const starting = captureRequests(new WindowsAudio(), permissions)({ op: 'start' }, window);
  await expect(starting).rejects.toThrow('Audio input permission denied');
});

test('a lease that is made while its window reloads is given back', async () => {
  const window = await openConsole();
  const video = new PtzVideo();
  // The reload leads to the same address, so the address alone can't tell that the page which
  // asked is gone.
  vi.spyOn(video, 'handle').mockImplementation(() => window.load(window.url).then(() => ({ lease: 'late' })));
  const release = vi.spyOn(video, 'release');
  await expect(cameraVideoRequests(video)({ op: 'open' }, window)).rejects.toThrow('Camera window closed.');
  expect(release).toHaveBeenCalledWith('late');
});

test('cameras stand still while the operator is elsewhere', async () => {
  const window = await openConsole();
  const cameras = new PtzCameras();
  const stopAll = vi.spyOn(cameras, 'stopAll');
  guardCameras(cameras, new ConsolePage(window));
  window.emit('blur');
  expect([cameras.motionAllowed, stopAll.mock.calls.length]).toEqual([false, 1]);
  window.emit('focus');
  window.emit('page-gone');
  // Focus and the end of the page together add one stop to the one from the blur: 1 + 1 = 2.
  expect([cameras.motionAllowed, stopAll.mock.calls.length]).toEqual([true, 2]);
});

test('agents are set up one at a time, and act only in a workspace', async () => {
  const window = await openConsole();
  const workspace = agentWorkspace(new ConsolePage(window));
  await expect(workspace.execute({ scope: 'audio', command: {}, owner: 'a' })).rejects.toThrow(
    'Open a signed-in workspace first',
  );
  // The window never answers, which keeps the first setup open for the second to run into.
  window.answer = () => new Promise(() => {});
  const ask = agentRequests(new AgentControl(workspace));
  const first = ask({ op: 'enable' }, window);
  await expect(ask({ op: 'enable' }, window)).rejects.toThrow('Agent setup is busy');
  // Ending the page settles the first request, which would otherwise wait for good.
  window.emit('page-gone');
  await expect(first).rejects.toThrow('The page has ended');
});
