import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { defaultProgramState } from '../../program/model/program-state.ts';
import { createMemoryStore } from '../../shell/engine/memory-storage.ts';
import { PROGRAM_CHANNEL_NAME, type ProgramMessage } from '../model/program-message.ts';
import { RELAY_IDS_KEY } from '../model/relay.ts';
import { followProgram, readOutputPageAddress } from './follow-program.ts';

const address = readOutputPageAddress('?output=program&receiver=stage&code=123456&relay=network-relay-1');
const ends: (() => void)[] = [];

beforeEach(() => void vi.useFakeTimers());
afterEach(() => {
  for (const end of ends.splice(0)) end();
  vi.useRealTimers();
});

function receive(answer: typeof fetch, kept = {}): { readonly heard: ProgramMessage[]; readonly asked: string[] } {
  const heard: ProgramMessage[] = [];
  const asked: string[] = [];
  const services = {
    storage: createMemoryStore(kept),
    fetch: (url: RequestInfo | URL, init?: RequestInit) => {
      asked.push(String(url));
      return answer(url, init);
    },
  };
  ends.push(followProgram(address, services, (message) => heard.push(message)));
  return { heard, asked };
}

const says =
  (body: unknown, status = 200) =>
  async () =>
    Response.json(body, { status });

test('a receiver asks every second for what another computer shows', async () => {
  const { heard, asked } = receive(says({ state: { output: defaultProgramState } }));
  await vi.advanceTimersByTimeAsync(2500);
  expect(asked).toEqual(Array(3).fill('/api/output-relay?relay=network-relay-1&code=123456'));
  expect(heard[0]?.cue).toEqual(defaultProgramState.cue);
});

test('a slow answer is waited for, but not for ever', async () => {
  const { asked } = receive(
    (_, init) => new Promise((_resolve, refuse) => init?.signal?.addEventListener('abort', () => refuse(new Error()))),
  );
  await vi.advanceTimersByTimeAsync(9000);
  expect(asked).toHaveLength(1);
  await vi.advanceTimersByTimeAsync(3000);
  expect(asked).toHaveLength(2);
});

test.each([
  ['a refusal', says({ state: { output: defaultProgramState } }, 500)],
  ['no Program', says({ state: {} })],
  ['no JSON', async () => new Response('<p>Sign in</p>')],
  ['no service', () => Promise.reject(new TypeError('Failed to fetch'))],
])('%s changes nothing, and the receiver asks again', async (_, answer) => {
  const { heard, asked } = receive(answer);
  await vi.advanceTimersByTimeAsync(1500);
  expect(heard).toEqual([]);
  expect(asked).toHaveLength(2);
});

test('a window of this computer leaves the relay alone: its copy is older', async () => {
  const { asked } = receive(says({}), { [RELAY_IDS_KEY]: ['network-relay-2', 'network-relay-1'] });
  await vi.advanceTimersByTimeAsync(3000);
  expect(asked).toEqual([]);
});

test('a receiver of another computer shows nothing of this one’s console', async () => {
  const { heard } = receive(says({}));
  const [console, witness] = [new BroadcastChannel(PROGRAM_CHANNEL_NAME), new BroadcastChannel(PROGRAM_CHANNEL_NAME)];
  ends.push(
    () => console.close(),
    () => witness.close(),
  );
  const delivered = new Promise((resolve) => {
    witness.onmessage = resolve;
  });
  console.postMessage(defaultProgramState);
  await delivered;
  expect(heard).toEqual([]);
});
