import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { Refusal } from '../../../shared/refusal.ts';
import { changeWorkspace } from '../../shell/operations/workspace.ts';
import { openTestShell } from '../../testing/shell.ts';
import type { StreamDestination } from '../model/destination.ts';
import type { StreamingSettings } from '../model/streaming-settings.ts';
import { changeStreaming, updateStreamingSettings } from '../operations/change-streaming.ts';
import { updateDestination } from '../operations/destinations.ts';
import { Broadcaster } from './broadcaster.ts';
import type { EncoderClient } from './encoder/encoder-client.ts';
import { followDestinationsWhileLive, pollEncoderReadiness, tellOfLostStream } from './encoder-watch.ts';
import { StreamControl } from './stream-control.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const later = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

type Encoder = Pick<EncoderClient, 'start' | 'stop' | 'status' | 'updateDestinations'>;

/** Twitch is ready, and encoder and recorder work, unless they are given other ways. */
function open(own: Partial<Encoder> = {}) {
  const { shell } = openTestShell();
  const works = async () => {};
  const encoder = {
    start: works,
    stop: works,
    updateDestinations: works,
    status: async () => ({ ready: true }),
    ...own,
  };
  const feed = { flows: false };
  const broadcaster = new Broadcaster(shell, encoder, {
    async streamProgramFeed() {
      feed.flows = true;
      const stop = () => void Object.assign(feed, { flows: false });
      return { stream: {} as MediaStream, fps: 30, pictures: () => 0, repeat() {}, stop };
    },
  });
  const control = new StreamControl(shell, broadcaster, {
    get isRunning() {
      return shell.state.streaming.recording;
    },
    startLocalRecording: async () => void shell.run(changeStreaming, { recording: true }),
    stopLocalRecording: () => shell.run(changeStreaming, { recording: false }),
  });
  const streaming = () => shell.state.streaming;
  const typeKey = (streamKey: string) => shell.run(updateDestination, 'stream-twitch', { enabled: true, streamKey });
  typeKey('key');
  return { shell, feed, encoder, broadcaster, streaming, typeKey, control };
}

describe('Go Live', () => {
  test.each<[Partial<StreamingSettings>, boolean, boolean, boolean]>([
    [{ recordingMode: 'record-only' }, false, false, true],
    [{ recordingMode: 'stream-only' }, false, true, false],
    [{ recordingMode: 'stream-only' }, true, true, true],
    [{ recordingMode: 'stream-only', autoRecord: true }, false, true, true],
    [{ recordingMode: 'stream-and-record' }, false, true, true],
  ])('with %j, forced %s: streams %s, records %s', async (settings, forced, live, recording) => {
    const { shell, control, streaming } = open();
    shell.run(updateStreamingSettings, settings);
    await control.goLive(forced);
    expect(streaming()).toMatchObject({ live, recording });
  });

  test.each<[Partial<StreamDestination>, Partial<StreamDestination>, StreamingSettings['encoder'], string]>([
    [{ enabled: false }, {}, 'corvellan', 'Add at least one enabled destination'],
    [{ streamKey: '' }, {}, 'corvellan', 'Check destination settings: Twitch: missing stream key'],
    [{}, { enabled: true }, 'corvellan', 'Some enabled destinations have invalid or missing keys/URLs.'],
    [{}, {}, 'obs', 'External encoder selected.'],
  ])('with Twitch %j, YouTube %j and encoder %s sends nothing', async (twitch, youtube, encoder, told) => {
    const { shell, control, streaming, feed } = open();
    shell.run(updateDestination, 'stream-twitch', twitch);
    shell.run(updateDestination, 'stream-youtube', youtube);
    shell.run(updateStreamingSettings, { encoder });
    await control.goLive(true);
    expect(streaming()).toMatchObject({ live: false, recording: false, status: expect.stringContaining(told) });
    expect(feed.flows).toBe(false);
  });

  test.each<[string, Partial<Encoder>]>([
    ['Still starting', { status: async () => ({ ready: false, message: 'Still starting' }) }],
    ['Twitch: refused', { start: () => Promise.reject(new Refusal('Twitch: refused')) }],
    ['Gave up', { start: async ({ onError }) => onError('Gave up') }],
  ])('that fails with “%s” records nothing, which is told with the error', async (reason, own) => {
    const { shell, control, streaming, feed, encoder } = open(own);
    onTestFinished(pollEncoderReadiness(shell, encoder));
    await pass(0);
    void control.goLive(true);
    await pass(20_000);
    expect(streaming()).toMatchObject({ live: false, starting: false, recording: false, health: 'off' });
    // It would stand in red over the recording that is started then.
    expect(streaming().lastError).toBe(reason);
    expect(shell.state.activity.latest).toMatch(new RegExp(`^Nothing is sent or recorded.* ${reason}$`));
    expect(feed.flows).toBe(false);
    void control.goLive();
    await pass(20_000);
    expect(shell.state.activity.latest).toBe(`Stream: ${reason}`);
  });

  test('starts once for two presses, and hides no destination that failed at the start', async () => {
    const start = vi.fn<Encoder['start']>(async ({ onStatus }) => onStatus('Twitch: refused', 'warning'));
    const { control, streaming } = open({ start });
    await Promise.all([control.goLive(), control.goLive()]);
    expect(start).toHaveBeenCalledOnce();
    expect(streaming()).toMatchObject({ live: true, health: 'warning', status: 'Twitch: refused' });
  });
});

test('a destination that fails while another is in trouble is named too', async () => {
  const start = vi.fn<Encoder['start']>(async () => {});
  const { shell, control } = open({ start });
  const failed = { state: 'failed', reason: 'refused' } as const;
  const sending = { state: 'sending', reason: '' } as const;
  await control.goLive();
  const [told] = start.mock.lastCall ?? [];
  told?.onDeliveries({ 'stream-youtube': failed, 'stream-twitch': sending });
  told?.onStatus('YouTube: refused', 'warning');
  told?.onDeliveries({ 'stream-youtube': failed, 'stream-twitch': failed });
  expect(shell.state.activity.latest).toBe('Stream: Twitch: refused');
});

describe('Stop', () => {
  test('ends the recording at once, and the stream once however often it is pressed', async () => {
    const stop = vi.fn(() => later(3000));
    const { shell, control, feed, streaming } = open({ stop });
    await control.goLive(true);
    void control.stopAll();
    expect(streaming().recording).toBe(false);
    void control.stopAll();
    await pass(3000);
    expect(stop).toHaveBeenCalledOnce();
    expect(feed.flows).toBe(false);
    expect(streaming()).toMatchObject({
      live: false,
      health: 'off',
      status: 'Streaming stopped in control panel',
      encoderStatus: 'Native Corvellan Encoder stopped',
    });
    expect(shell.state.activity.latest).toBe('Streaming stopped');
  });

  test('an encoder that won’t stop gets no more feed, and is not reported as stopped', async () => {
    const { shell, control, feed, streaming } = open({ stop: () => Promise.reject(new Refusal('HTTP 500')) });
    await control.goLive();
    await control.stopAll();
    const told = 'The feed has ended, but the encoder could not be stopped: HTTP 500';
    expect(feed.flows).toBe(false);
    expect(streaming()).toMatchObject({
      live: false,
      health: 'off',
      status: told,
      encoderStatus: told,
      lastError: told,
    });
    expect(shell.state.activity.latest).toBe(told);
  });

  test('ends a start that is under way, and a stream whatever encoder was chosen since', async () => {
    const stop = vi.fn(async () => {});
    const { shell, control, feed, streaming } = open({ stop, start: () => later(1000) });
    void control.goLive(true);
    await pass(500);
    await control.stopAll();
    expect(feed.flows).toBe(false);
    await pass(1000);
    const off = { live: false, starting: false, recording: false, lastError: '' };
    expect(streaming()).toMatchObject({ ...off, status: 'Streaming stopped in control panel' });
    void control.goLive();
    await pass(1000);
    shell.run(updateStreamingSettings, { encoder: 'obs' });
    await control.stopAll();
    expect(stop).toHaveBeenCalledTimes(2);
  });
});

describe('destinations', () => {
  function follow(own: Partial<Encoder>) {
    const opened = open(own);
    onTestFinished(followDestinationsWhileLive(opened.shell, opened.encoder));
    return opened;
  }

  test('reach the encoder once the typing has paused, and only while live', async () => {
    const updateDestinations = vi.fn(async () => {});
    const { control, typeKey, streaming } = follow({ updateDestinations });
    typeKey('before');
    await control.goLive();
    await pass(800);
    for (const key of ['a', 'ab', 'abc']) {
      typeKey(key);
      await pass(799);
    }
    expect(updateDestinations).not.toHaveBeenCalled();
    await pass(1);
    expect(updateDestinations.mock.calls).toEqual([[streaming().destinations]]);
    typeKey('too late');
    await control.stopAll();
    await pass(800);
    expect(updateDestinations).toHaveBeenCalledOnce();
  });

  test('that are taken off air leave at once, while a key is being typed', async () => {
    const updateDestinations = vi.fn<Encoder['updateDestinations']>(async () => {});
    const { shell, control, typeKey } = follow({ updateDestinations });
    shell.run(updateDestination, 'stream-youtube', { enabled: true, streamKey: 'key' });
    await control.goLive();
    typeKey('half a k');
    shell.run(updateDestination, 'stream-youtube', { enabled: false });
    const sent = updateDestinations.mock.calls.map(([list]) => list.map(({ id, streamKey }) => [id, streamKey]));
    expect(sent).toEqual([[['stream-twitch', 'key']]]);
  });

  test('that are taken out while the stream starts get nothing of it', async () => {
    const ids = (list: readonly StreamDestination[]) => list.map(({ id }) => id);
    const called: string[][] = [];
    const { shell, control } = follow({
      async start({ destinations }) {
        await later(1000);
        called.push(ids(destinations()));
        await later(1000);
      },
      updateDestinations: async (list) => void called.push(ids(list)),
    });
    for (const id of ['stream-youtube', 'stream-facebook']) {
      shell.run(updateDestination, id, { enabled: true, streamKey: 'key' });
    }
    void control.goLive();
    await pass(500);
    called.length = 0;
    shell.run(updateDestination, 'stream-youtube', { enabled: false });
    await pass(1000);
    expect(called.at(-1)?.sort()).toEqual(['stream-facebook', 'stream-twitch']);
    shell.run(updateDestination, 'stream-facebook', { enabled: false });
    expect(called.at(-1)).toEqual(['stream-twitch']);
  });

  test('that were edited while the stream started reach it too', async () => {
    const updateDestinations = vi.fn(async () => {});
    const { shell, typeKey } = follow({ updateDestinations });
    shell.run(changeStreaming, { starting: true });
    typeKey('meanwhile');
    await pass(5000);
    shell.run(changeStreaming, { starting: false, live: true });
    await pass(800);
    expect(updateDestinations).toHaveBeenCalledOnce();
  });

  test('warn when the newest change fails, not when an older one does', async () => {
    const { control, typeKey, streaming } = follow({
      updateDestinations: () => later(500).then(() => Promise.reject(new Refusal('Twitch refused'))),
    });
    await control.goLive();
    typeKey('first');
    await pass(800);
    typeKey('second');
    await pass(500);
    expect(streaming().health).toBe('sending');
    await pass(800);
    expect(streaming()).toMatchObject({ live: true, health: 'warning', status: 'Twitch refused' });
  });
});

describe('readiness', () => {
  test.each<[EncoderClient['status'], string]>([
    [async () => ({ ready: true }), 'Encoder ready / Go Live starts video and audio automatically'],
    [async () => ({ ready: false, message: 'Still starting' }), 'Still starting'],
    [async () => ({ ready: false }), 'Native encoder unavailable'],
    [
      () => Promise.reject(new Error()),
      'Local encoder offline. Use Update Corvellan Desktop; no stream has been sent.',
    ],
  ])('is told, case %#', async (status, encoderStatus) => {
    const { shell, encoder, streaming } = open({ status });
    const encoderReady = encoderStatus.startsWith('Encoder ready');
    shell.run(changeStreaming, { lastError: 'Earlier', encoderReady: !encoderReady });
    onTestFinished(pollEncoderReadiness(shell, encoder));
    await pass(5001);
    expect(streaming()).toMatchObject({ encoderReady, encoderStatus, lastError: encoderReady ? '' : 'Earlier' });
  });

  test('may come a moment after the console, and isn’t called offline until then', async () => {
    const status = vi.fn(async () => ({ ready: true }));
    for (let round = 0; round < 4; round += 1) status.mockRejectedValueOnce(new Error());
    const { shell, encoder, streaming } = open({ status });
    const heard = new Set<string>();
    onTestFinished(
      shell.watch(
        ({ streaming }) => streaming.encoderStatus,
        (now) => heard.add(now),
      ),
    );
    onTestFinished(pollEncoderReadiness(shell, encoder));
    await pass(1001);
    expect(streaming().encoderReady).toBe(true);
    expect([...heard]).toEqual([streaming().encoderStatus]);
  });

  test('is asked every 5 s and for a new destination, never twice at a time, and not while live or unwanted', async () => {
    let takes = 0;
    const status = vi.fn(() => later(takes).then(() => ({ ready: true })));
    const { shell, encoder, typeKey, streaming } = open({ status });
    onTestFinished(pollEncoderReadiness(shell, encoder));
    await pass(5001);
    expect(status).toHaveBeenCalledTimes(2);
    takes = 12_000;
    typeKey('');
    expect(status).toHaveBeenCalledTimes(3);
    typeKey('key');
    await pass(11_000);
    shell.run(changeStreaming, { live: true, encoderStatus: 'Sending' });
    await pass(20_000);
    expect(streaming().encoderStatus).toBe('Sending');
    shell.run((state) => changeWorkspace(state, { hiddenTabs: ['streaming'] }));
    shell.run(changeStreaming, { live: false });
    await pass(20_000);
    expect(status).toHaveBeenCalledTimes(3);
  });
});

test('a lost stream is told of after each crash of the page, also without an encoder, until it is stopped', async () => {
  const kept = new Map<string, string>();
  vi.stubGlobal('sessionStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => void kept.set(key, value),
    removeItem: (key: string) => void kept.delete(key),
  });
  onTestFinished(() => void vi.unstubAllGlobals());
  const stop = vi.fn(async () => {});
  const load = async () => {
    const page = open({ stop });
    tellOfLostStream(page.shell, { transport: () => Promise.reject(new Error('No encoder')) });
    onTestFinished(pollEncoderReadiness(page.shell, page.encoder));
    await pass(10_000);
    return page;
  };
  await (await load()).control.goLive();
  const lost = expect.stringContaining('The stream ended with the console’s last page');
  expect((await load()).streaming().lastError).toEqual(lost);
  const { streaming, control } = await load();
  expect(streaming().lastError).toEqual(lost);
  await control.stopAll();
  // It may still hold the connections.
  expect(stop).toHaveBeenCalledOnce();
  expect((await load()).streaming().lastError).toBe('');
});

test.each([
  ['that still gets more goes on in another browser', 5, false],
  ['that gets nothing more is lost', 0, true],
])('a stream %s, for a new window', async (_, more, isLost) => {
  let bytesReceived = 0;
  const transport = async () => {
    bytesReceived += more;
    return { outputs: [{ id: 'a', running: true, bytesReceived }] };
  };
  const stop = vi.fn(async () => {});
  const { shell, control } = open({ stop });
  onTestFinished(tellOfLostStream(shell, { transport }));
  await pass(20_000);
  await control.stopAll();
  expect(stop).toHaveBeenCalledTimes(isLost ? 1 : 0);
});
