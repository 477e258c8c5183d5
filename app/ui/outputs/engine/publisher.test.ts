import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { setBackgroundParams } from '../../program/operations/background.ts';
import { takeSelected } from '../../program/operations/take.ts';
import { stepCue } from '../../queue/operations/select-cue.ts';
import { createMemoryStore } from '../../shell/engine/memory-storage.ts';
import { openTestShell } from '../../testing/shell.ts';
import { PROGRAM_CHANNEL_NAME, PROGRAM_STATE_KEY } from '../model/program-message.ts';
import { isOwnRelay, type OutputRelayMessage, RELAY_IDS_KEY } from '../model/relay.ts';
import { publishProgram } from './publisher.ts';

beforeEach(() => void vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout', 'performance'] }));
afterEach(() => void vi.useRealTimers());

/** A service whose answers the test gives. */
function openRelay() {
  const posted: string[] = [];
  const bodies: OutputRelayMessage[] = [];
  const answers: ((status: number) => void)[] = [];
  const relay = (_: unknown, request?: RequestInit): Promise<Response> => {
    const body: OutputRelayMessage = JSON.parse(String(request?.body));
    bodies.push(body);
    posted.push(body.state.output.cue.title);
    return new Promise((resolve, reject) => {
      answers.push((status) => resolve(new Response(null, { status })));
      request?.signal?.addEventListener('abort', () => reject(new Error('aborted')));
    });
  };
  const answer = async (status = 200): Promise<void> => {
    answers.shift()?.(status);
    await vi.advanceTimersByTimeAsync(0);
  };
  return { posted, bodies, answer, fetch: relay as typeof fetch };
}

function start() {
  const { shell } = openTestShell();
  const relay = openRelay();
  const storage = createMemoryStore();
  const stop = publishProgram(shell, { storage, fetch: relay.fetch, bridge: undefined });
  return { shell, relay, storage, stop };
}

test('quick takes reach receivers in order: one post in flight, then the newest Program', async () => {
  const { shell, relay, stop } = start();
  shell.run(takeSelected);
  shell.run(stepCue, -1);
  shell.run(takeSelected);
  expect(relay.posted).toEqual(['Psalm 23:1-3']);
  await vi.advanceTimersByTimeAsync(1000);
  expect(relay.posted).toEqual(['Psalm 23:1-3']);
  await relay.answer();
  expect(relay.posted).toEqual(['Psalm 23:1-3', 'Prayer Night']);
  await relay.answer();
  await vi.advanceTimersByTimeAsync(1000);
  expect(relay.posted).toHaveLength(2);
  stop();
});

test('Program is repeated every minute, and not after the end', async () => {
  const { relay, stop } = start();
  await relay.answer();
  await vi.advanceTimersByTimeAsync(60_000);
  await relay.answer();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(relay.posted).toHaveLength(3);
  stop();
  await vi.advanceTimersByTimeAsync(600_000);
  expect(relay.posted).toHaveLength(3);
});

test('a post that is never answered holds nothing back for long', async () => {
  const { shell, relay, stop } = start();
  shell.run(takeSelected);
  await vi.advanceTimersByTimeAsync(10_000);
  expect(relay.posted).toEqual(['Psalm 23:1-3', 'Blessed Assurance']);
  stop();
});

test('open windows hear a take once, later ones find it stored', async () => {
  const { shell, storage, stop } = start();
  await vi.advanceTimersByTimeAsync(1000);
  const projector = new BroadcastChannel(PROGRAM_CHANNEL_NAME);
  const heard: unknown[] = [];
  const first = new Promise<void>((resolve) => {
    projector.onmessage = ({ data }: MessageEvent<unknown>) => {
      heard.push(data);
      resolve();
    };
  });
  shell.run(takeSelected);
  shell.run(takeSelected);
  shell.run(stepCue, 1);
  await first;
  expect(heard).toEqual([storage.get(PROGRAM_STATE_KEY)]);
  expect(heard).toMatchObject([{ cue: { title: 'Blessed Assurance' } }]);
  expect(isOwnRelay(storage.get(RELAY_IDS_KEY), shell.state.outputs.relayId)).toBe(true);
  projector.close();
  stop();
});

test('a lost post is made again within seconds, and then with the repeats', async () => {
  const { relay, stop } = start();
  await relay.answer(503);
  await vi.advanceTimersByTimeAsync(5000);
  await relay.answer(503);
  await vi.advanceTimersByTimeAsync(59_000);
  expect(relay.posted).toHaveLength(2);
  await vi.advanceTimersByTimeAsync(1000);
  expect(relay.posted).toHaveLength(3);
  stop();
});

test('an unchanged TAKE writes and posts nothing', async () => {
  const { shell, relay, storage, stop } = start();
  await relay.answer();
  shell.run(takeSelected);
  await vi.advanceTimersByTimeAsync(1000);
  await relay.answer();
  const writes = vi.spyOn(storage, 'set');
  shell.run(takeSelected);
  await vi.advanceTimersByTimeAsync(1000);
  expect(writes).not.toHaveBeenCalled();
  expect(relay.posted).toHaveLength(2);
  stop();
});

test('a slider dragged for two seconds: a message a frame, eight posts, and its last value everywhere', async () => {
  const { shell, relay, storage, stop } = start();
  await relay.answer();
  await vi.advanceTimersByTimeAsync(1000);
  const messages = vi.spyOn(BroadcastChannel.prototype, 'postMessage');
  // A gaming mouse tells its place several times a frame.
  for (let step = 1; step <= 500; step += 1) {
    shell.run(setBackgroundParams, { speed: step / 250 });
    await vi.advanceTimersByTimeAsync(4);
    await relay.answer();
  }
  await vi.advanceTimersByTimeAsync(1000);

  const last = { programBackground: { proceduralParams: { speed: 2 } } };
  expect(messages.mock.calls.length).toBeLessThanOrEqual(2 * 60 + 1);
  expect(messages.mock.lastCall?.[0]).toMatchObject(last);
  expect(storage.get(PROGRAM_STATE_KEY)).toMatchObject(last);
  expect(relay.bodies.slice(1).length).toBeLessThanOrEqual(8);
  expect(relay.bodies.at(-1)?.state.output).toMatchObject(last);
  messages.mockRestore();
  stop();
});
