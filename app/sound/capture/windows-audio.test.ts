/*
 * Exercises the capture path from parser to process. Streams, listings and the pump are tested in
 * memory, with bytes built here and fake timers; the ASIO tests run a script as the helper in a
 * temporary runtime folder and talk to it through WindowsAudio. That folder needs an inventory
 * written after the script is in place, since helpers are checked for integrity before they run.
 */
import { appendFileSync, chmodSync, cpSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, onTestFinished, test, vi } from 'vitest';
import { writeInventory } from '../../../scripts/build-runtime.mjs';
import type { CapturePortMessage } from '../../shared/native-capture.ts';
import { CaptureStream } from './capture-stream.ts';
import { windowsInputsOf } from './native-devices.ts';
import { WindowsAudio } from './windows-audio.ts';
import { attachAudioPort } from './windows-audio-port.ts';

const header = (channels: number) => Buffer.from(`${JSON.stringify({ channels, sampleRate: 48_000 })}\n`);

/**
 * One channel only: the samples follow a 24-byte head with the frame count at 0 and the flags at
 * 4.
 */
function packet(frames: number, sample = 1, flags = 0): Buffer {
  const bytes = Buffer.concat([Buffer.alloc(24), Buffer.from(new Float32Array(frames).fill(sample).buffer)]);
  bytes.writeUInt32LE(frames);
  bytes.writeUInt32LE(flags, 4);
  return bytes;
}

// 5000 bytes without a line feed exceed the 4096 of a header, and 65 channels the 64 allowed; a
// packet has at least one frame, and 1025 are too many.
test.each([
  [Buffer.alloc(5000, 'x'), 'Invalid capture metadata'],
  [header(65), 'Invalid native capture format'],
  [Buffer.concat([header(1), packet(0)]), 'Invalid capture packet'],
  [Buffer.concat([header(1), packet(1025)]), 'Invalid capture packet'],
])('a stream is refused, case %#', (bytes, sentence) => {
  expect(() => new CaptureStream().write(bytes)).toThrow(sentence);
});

test('packets may come in pieces; of more than a quarter of a second the oldest go', () => {
  const stream = new CaptureStream();
  // One byte per write splits the header, the packet heads and the samples. The NaN is read as 0,
  // and flag 1 counts as a break.
  for (const byte of Buffer.concat([header(1), packet(1, 0.5), packet(1, Number.NaN, 1)]))
    stream.write(Buffer.of(byte));
  expect(stream.read()).toEqual({ pcm: Float32Array.of(0.5, 0), dropped: 0, discontinuities: 1 });
  // 14 × 1000 frames against 48,000 × 0.25 = 12,000: packets 1 and 2 go, so the first sample left
  // is 3.
  for (let count = 1; count <= 14; count++) stream.write(packet(1000, count));
  const { pcm, dropped } = stream.read();
  expect([pcm.length, pcm[0], dropped]).toEqual([12_000, 3, 2]);
});

test('an endpoint is listed once for each mode, width and rate, in its finest format', () => {
  const format = { channels: 2, sampleRate: 44_100, containerBits: 32, validBits: 32, channelMask: 3 };
  const exclusiveExactFormats = [
    { ...format, sampleType: 'int' },
    { ...format, sampleType: 'float' },
    { channels: 65 },
  ];
  const inputs = windowsInputsOf({
    inputs: [{ id: 'a', name: 'Desk', sharedMixFormat: format, exclusiveExactFormats }],
  });
  expect(inputs.map(({ device, args }) => `${device.label}: ${args.join(' ')}`)).toEqual([
    'Desk · Windows shared · 2 ch / 44.1 kHz: --capture a shared',
    'Desk · Windows exclusive · 2 ch / 44.1 kHz: --capture a exclusive 2 44100 32 32 3 float 0',
  ]);
});

test('a processor gets three messages ahead, nothing while its context stands, and a reset after each break', () => {
  vi.useFakeTimers();
  onTestFinished(() => void vi.useRealTimers());
  const posted: CapturePortMessage[] = [];
  const block = { pcm: new Float32Array(1), dropped: 0, discontinuities: 0 };
  let acknowledge = (_: unknown) => {};
  const onMessage = (listener: typeof acknowledge) => {
    acknowledge = listener;
  };
  const port = { post: (message: CapturePortMessage) => posted.push(message), onMessage, onClosed() {}, close() {} };
  const transport = attachAudioPort({ read: () => block, stop() {} }, port, () => {}, true);
  // 100 ms are ten turns of the pump. Takes out what was posted meanwhile, so each call sees only
  // its own messages.
  const resets = () => vi.advanceTimersByTime(100) && posted.splice(0).map(({ reset }) => reset);

  // The first block follows no earlier one, so it resets; after three unacknowledged the other
  // turns do nothing.
  expect(resets()).toEqual([true, false, false]);
  block.dropped = 1;
  // Frees one place, for one block; its reset comes from `dropped` going from 0 to 1.
  acknowledge({ ack: true, sequence: 2 });
  expect(resets()).toEqual([true]);
  transport.setRunning(false);
  expect(resets()).toEqual([true]);
  // The switch posts a reset itself and forgets the last count, so the first of the three blocks
  // resets too.
  transport.setRunning(true);
  expect(resets()).toEqual([true, true, false, false]);
});

async function openDriver() {
  const runtime = mkdtempSync(join(tmpdir(), 'asio-'));
  const helper = join(runtime, 'audio', 'corvellan-asio-capture.exe');
  cpSync(new URL('testing/asio-driver.cjs', import.meta.url), helper);
  chmodSync(helper, 0o755);
  await writeInventory(runtime);
  const audio = new WindowsAudio(runtime);
  onTestFinished(() => {
    audio.close();
    rmSync(runtime, { recursive: true, maxRetries: 3 });
  });
  const devices = await audio.list();
  return { audio, helper, devices, id: devices[0]?.deviceId };
}

test('a driver is probed, captured and stopped in good order, by one at a time', async () => {
  const { audio, helper, devices, id } = await openDriver();
  expect(devices).toMatchObject([{ label: 'Stage box · ASIO · check channels', inputChannels: 0 }]);
  // Not awaited: the probe marks the driver busy before its first wait, so the panel call is
  // refused whatever the timing.
  const probing = audio.probeAsio(id);
  await expect(audio.panelAsio(id)).rejects.toThrow('ASIO driver is busy');
  await probing;
  await expect(audio.start(id, { bufferFrames: 9000 })).rejects.toThrow('Invalid ASIO rate or buffer');

  // The console lists every five seconds, whatever else happens.
  const [listed, { token, sampleRate }] = await Promise.all([audio.list(), audio.start(id, { sampleRate: 96_000 })]);
  expect([listed[0]?.label, sampleRate]).toEqual(['Stage box · ASIO · 40 ch', 96_000]);
  await expect.poll(() => audio.read(token).pcm[39]).toBe(40);
  await expect(audio.start(id)).rejects.toThrow('This ASIO driver is already open');
  await expect(audio.probeAsio(id)).rejects.toThrow('Stop this ASIO input before checking its driver settings');
  audio.stop(token);
  // The script writes what it hears on its input to this file, which shows that it was told to
  // stop.
  await expect.poll(() => readFileSync(join(helper, '..', 'heard'), 'utf8')).toBe('stop\n');
});

test('a driver that fails says why; a helper that was changed isn’t run', async () => {
  const { audio, helper, id } = await openDriver();
  await expect(audio.start(id, { sampleRate: 8000 })).rejects.toThrow('The driver has no such clock');
  // One more byte and the file no longer passes the check. With no driver to offer, the listing
  // then fails with the Windows reason.
  appendFileSync(helper, '\n');
  await expect(audio.start(id)).rejects.toThrow('ASIO capture integrity check failed');
  await expect(audio.list()).rejects.toThrow('Native Windows capture is not included or failed integrity verification');
});
