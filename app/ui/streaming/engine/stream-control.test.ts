import { afterEach, beforeEach, describe, expect, onTestFinished, test, vi } from 'vitest';
import { Refusal } from '../../../shared/refusal.ts';
import { changeWorkspace } from '../../shell/operations/workspace.ts';
import { openTestProduction } from '../../testing/production.ts';
import { openTestShell } from '../../testing/shell.ts';
import type { StreamingSettings } from '../model/streaming-settings.ts';
import { changeStreaming, updateStreamingSettings } from '../operations/change-streaming.ts';
import { updateDestination } from '../operations/destinations.ts';
import type { Broadcaster, EncoderBridge } from './broadcaster.ts';
import { followDestinationsWhileLive, pollEncoderReadiness } from './encoder-watch.ts';
import { StreamControl, streamControl } from './stream-control.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms);
const after = (ms: number) => new Promise<void>((resolve) => setTimeout(resolve, ms));

/** An encoder and a recorder that work, unless the bridge says otherwise. */
function open(bridge: EncoderBridge | undefined = {}, streams = true) {
  const { shell } = openTestShell();
  const feed = { flows: false };
  const recorder = {
    state: 'inactive' as RecordingState,
    stop() {
      recorder.state = 'inactive';
    },
  };
  const broadcaster: Broadcaster = {
    recorder,
    getEncoderBridge: () => bridge,
    async startStreaming() {
      feed.flows = streams;
      if (streams) shell.run(changeStreaming, { live: true, health: 'sending' });
      return streams;
    },
    stopProgramFeed() {
      feed.flows = false;
    },
    async startLocalRecording() {
      recorder.state = 'recording';
      shell.run(changeStreaming, { recording: true });
    },
    close: () => {},
  };
  const streaming = () => shell.state.streaming;
  const typeKey = (streamKey: string) => shell.run(updateDestination, 'stream-twitch', { enabled: true, streamKey });
  return { shell, feed, recorder, broadcaster, streaming, typeKey, control: new StreamControl(shell, broadcaster) };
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

  test('a stream that fails to start records nothing', async () => {
    const { control, streaming } = open({}, false);
    await control.goLive(true);
    expect(streaming().recording).toBe(false);
  });

  test('without an encoder client nothing goes out, and the operator reads so', async () => {
    const { shell, engines } = openTestProduction();
    await engines.get(streamControl).goLive();
    shell.run(updateStreamingSettings, { recordingMode: 'record-only' });
    await engines.get(streamControl).goLive();
    expect(shell.state.streaming).toMatchObject({
      live: false,
      recording: false,
      status: 'This version can’t stream. Nothing has been sent.',
      recordingStatus: 'This version can’t record. Nothing has been recorded.',
    });
  });
});

describe('Stop', () => {
  test('ends the recording at once, and the stream once however often it is pressed', async () => {
    const stop = vi.fn(() => after(3000));
    const { shell, control, feed, recorder, streaming } = open({ stop });
    await control.goLive(true);
    void control.stopAll();
    expect(recorder.state).toBe('inactive');
    expect(streaming().recordingStatus).toBe('Finalizing local recording');
    void control.stopStreaming();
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
    control.stopLocalRecording();
    expect(streaming().recordingStatus).toBe('No local recording is running');
  });

  test('an encoder that won’t stop gets no more feed, and is not reported as stopped', async () => {
    const { shell, control, feed, streaming } = open({ stop: () => Promise.reject(new Refusal('HTTP 500')) });
    await control.goLive();
    await control.stopStreaming();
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

  test('leaves a start that is under way, and somebody else’s encoder, alone', async () => {
    const stop = vi.fn(async () => {});
    const { shell, control, streaming } = open({ stop });
    shell.run(changeStreaming, { starting: true, status: 'Starting' });
    await control.stopStreaming();
    expect(streaming().status).toBe('Starting');
    shell.run(changeStreaming, { starting: false, live: true });
    shell.run(updateStreamingSettings, { encoder: 'obs' });
    await control.stopStreaming();
    expect(streaming()).toMatchObject({ live: false, encoderStatus: 'Corvellan Encoder profile ready' });
    expect(stop).not.toHaveBeenCalled();
  });
});

describe('destinations', () => {
  function follow(bridge: EncoderBridge) {
    const opened = open(bridge);
    onTestFinished(followDestinationsWhileLive(opened.shell, opened.broadcaster));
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
    await control.stopStreaming();
    await pass(800);
    expect(updateDestinations).toHaveBeenCalledOnce();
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
      updateDestinations: () => after(500).then(() => Promise.reject(new Refusal('Twitch refused'))),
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

  test('can’t be changed on an old encoder', async () => {
    const { control, typeKey, streaming } = follow({});
    await control.goLive();
    typeKey('key');
    await pass(800);
    expect(streaming().status).toMatch(/^This encoder needs the desktop update/);
  });
});

describe('readiness', () => {
  test.each<[EncoderBridge['status'], string]>([
    [async () => ({ ready: true }), 'Encoder ready / Go Live starts video and audio automatically'],
    [async () => ({ ready: false, message: 'Still starting' }), 'Still starting'],
    [async () => ({ ready: false }), 'Native encoder unavailable'],
    [
      () => Promise.reject(new Error()),
      'Local encoder offline. Use Update Corvellan Desktop; no stream has been sent.',
    ],
    [undefined, 'Corvellan Encoder desktop bridge will activate in the downloadable app'],
  ])('is told, case %#', async (status, encoderStatus) => {
    const { shell, broadcaster, streaming } = open({ status });
    const encoderReady = encoderStatus.startsWith('Encoder ready');
    shell.run(changeStreaming, { lastError: 'Earlier', encoderReady: !encoderReady });
    onTestFinished(pollEncoderReadiness(shell, broadcaster));
    await pass(0);
    expect(streaming()).toMatchObject({ encoderReady, encoderStatus, lastError: encoderReady ? '' : 'Earlier' });
  });

  test('is asked every 5 s and for a new destination, never twice at a time, and not while live or unwanted', async () => {
    let takes = 0;
    const status = vi.fn(() => after(takes).then(() => ({ ready: true })));
    const { shell, broadcaster, typeKey, streaming } = open({ status });
    onTestFinished(pollEncoderReadiness(shell, broadcaster));
    await pass(5001);
    expect(status).toHaveBeenCalledTimes(2);
    takes = 12_000;
    typeKey('key');
    expect(status).toHaveBeenCalledTimes(3);
    typeKey('');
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
