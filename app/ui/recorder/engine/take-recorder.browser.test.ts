import { expect, onTestFinished, test } from 'vitest';
import { userEvent } from 'vitest/browser';
import { MemoryHost } from '../testing/memory-host.ts';
import { TakeRecorder } from './take-recorder.ts';

const RATE = 48_000;

async function booth() {
  // A page makes no sound before its first click.
  await userEvent.click(document.documentElement);
  const context = new AudioContext({ sampleRate: RATE });
  const addModule = context.audioWorklet.addModule.bind(context.audioWorklet);
  context.audioWorklet.addModule = (path) => addModule(`/build/ui${path}`);
  const host = new MemoryHost();
  const recorder = new TakeRecorder(host.multitrack);
  onTestFinished(() => recorder.stop().then(() => context.close()));
  const source = (id: string, latency = 0) => ({ id, name: id, channels: 1, latency, node: new GainNode(context) });
  const start = (sources = [source('vox')]) => recorder.start(context, sources, 'Sunday', 'raw');
  const hasWritten = (seconds: number) => expect.poll(() => recorder.status.frames).toBeGreaterThan(seconds * RATE);
  return { context, host, recorder, source, start, hasWritten };
}

test('a clap that reaches the tracks at different times is one sample in each, on the same frame', async () => {
  const { context, host, recorder, source, start, hasWritten } = await booth();
  const sources = [source('near', 0.004), source('far', 0.01001)];
  await start(sources);
  const firstClap = Math.ceil(context.currentTime + 1);
  for (const [at, { node }] of sources.entries()) {
    const buffer = new AudioBuffer({ length: 4800, sampleRate: RATE });
    buffer.getChannelData(0)[at === 0 ? 192 : 480] = 1;
    const claps = new AudioBufferSourceNode(context, { buffer, loop: true });
    claps.connect(node);
    claps.start(firstClap);
  }
  await hasWritten(2.5);
  await recorder.stop();
  const [near, far] = [0, 1].map((track) =>
    host.blocks
      .flatMap(({ buffers }) => [...new Float32Array(buffers[track] ?? [])])
      .flatMap((sample, frame) => (Math.abs(sample) > 0.001 ? [frame] : [])),
  );
  expect(near?.length).toBeGreaterThan(2);
  expect(near).toEqual(far);
});

test('a page that stands still for a second loses nothing', async () => {
  const { host, recorder, start, hasWritten } = await booth();
  await start();
  await hasWritten(0);
  for (const end = performance.now() + 1200; performance.now() < end; );
  await hasWritten(1.2);
  await recorder.stop();
  expect(recorder.status).toMatchObject({ state: 'idle', message: 'Saved 1 WAV tracks' });
  expect(host.blocks.map(({ sequence }) => sequence)).toEqual([...host.blocks.keys()]);
});

test('a host whose answers are always late gets a whole take', async () => {
  const { host, recorder, start, hasWritten } = await booth();
  host.before.write = () => new Promise((resolve) => setTimeout(resolve, 300));
  await start();
  await hasWritten(7);
  await recorder.stop();
  expect(recorder.status.message).toBe('Saved 1 WAV tracks');
});

test('blocks that have waited are written without the panel drawing between them', async () => {
  const { context, host, recorder, start } = await booth();
  let wake = () => {};
  const disk = new Promise<void>((resolve) => {
    wake = resolve;
  });
  host.before.write = () => disk;
  await start();
  await expect.poll(() => context.currentTime - (recorder.captureTime ?? Number.POSITIVE_INFINITY)).toBeGreaterThan(1);
  const writtenWhenDrawn = new Promise((resolve) => recorder.subscribe(() => resolve(host.blocks.length)));
  wake();
  expect(await writtenWhenDrawn).toBeGreaterThan(1);
});

test('a disk that hangs ends the take, and says so while it still hangs', async () => {
  const { host, recorder, start, hasWritten } = await booth();
  await start();
  await hasWritten(0);
  let wake = () => {};
  const disk = new Promise<void>((resolve) => {
    wake = resolve;
  });
  host.before.write = () => disk;
  await expect.poll(() => recorder.status.message, { timeout: 60_000 }).toMatch(/^Recording disk cannot keep up/);
  wake();
  expect(await recorder.stop()).toMatchObject({ error: recorder.failure, frames: host.blocks.length * 4096 });
});

test('a disk that fails ends the take with its reason, and the next take begins afresh', async () => {
  const { host, recorder, start, hasWritten } = await booth();
  host.before.write = () => Promise.reject(new Error('ENOSPC'));
  await start();
  await expect.poll(() => recorder.status).toMatchObject({ state: 'idle', message: 'ENOSPC' });
  host.before = {};
  await start();
  await hasWritten(0);
  expect(recorder.failure).toBe('');
});

test.each(['the host creates its files', 'the delay lines fill'])(
  'a stop while %s leaves no take running',
  async (when) => {
    const { host, recorder, source, start } = await booth();
    host.before.start = () => void (when.includes('host') ? recorder.stop() : setTimeout(() => recorder.stop()));
    await expect(start([source('vox', 0.2)])).rejects.toThrow('Recording start canceled');
    expect([recorder.status.state, await recorder.askHost()]).toEqual(['idle', false]);
  },
);
