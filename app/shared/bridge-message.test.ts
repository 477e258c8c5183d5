import { expect, test } from 'vitest';
import { type BridgeMessage, MessageReader, toFrames } from './bridge-message.ts';

/** Frames as a socket delivers them. */
const received = (message: BridgeMessage) =>
  toFrames(message).map((frame) => (typeof frame === 'string' ? frame : frame.slice().buffer));

test.each<[string, BridgeMessage]>([
  ['a record', { kind: 'ask', id: 1, name: 'outputs', value: { op: 'capture' } }],
  ['a list', { kind: 'answer', id: 1, value: [1, 2] }],
  ['a text', { kind: 'answer', id: 2, value: 'Ready' }],
  ['nothing', { kind: 'answer', id: 3 }],
  [
    'sound and picture',
    { kind: 'push', name: 'frame', value: { at: 7, pcm: new Uint8Array([1, 0, 255]), png: new Uint8Array(0) } },
  ],
  ['bytes alone', { kind: 'answer', id: 4, value: new Uint8Array([7]) }],
  [
    'tracks deep inside, and a part of a longer array',
    {
      kind: 'ask',
      id: 5,
      name: 'multitrack',
      value: {
        block: {
          tracks: [new Int16Array([-2, 3]).buffer, new ArrayBuffer(0)],
          peaks: [{ at: 1, of: new Float32Array([9, 0.5, -1]).subarray(1) }],
        },
      },
    },
  ],
])('%s arrives as it was sent', (_, message) => {
  const reader = new MessageReader();
  const frames = received(message);
  const results = [...frames, ...frames].map((frame) => reader.read(frame));
  expect(results.filter(Boolean)).toEqual([message, message]);
});

test('binary without a head, and no JSON, are refused', () => {
  expect(() => new MessageReader().read(new ArrayBuffer(4))).toThrow();
  expect(() => new MessageReader().read('{')).toThrow();
});

test('a part is put nowhere but into its message', () => {
  const reader = new MessageReader();
  const parts = [{ path: ['__proto__', 'toString'], type: 'Uint8Array', pieces: 1 }];
  reader.read(JSON.stringify({ message: { kind: 'push', name: 'frame' }, parts }));
  expect(() => reader.read(new ArrayBuffer(1))).toThrow('A part has no place');
});

test('a long member travels in pieces, and arrives whole beside a short one', () => {
  const text = Uint8Array.from({ length: 600_000 }, (_, index) => index % 251);
  const message = {
    kind: 'ask' as const,
    id: 1,
    name: 'projectFiles',
    value: { text, op: 'save', sign: new Uint8Array(0) },
  };
  const [head, ...pieces] = received(message);
  expect(pieces.every((piece) => (piece as ArrayBuffer).byteLength <= 256 * 1024)).toBe(true);
  const reader = new MessageReader();
  const heard = [head ?? '', ...pieces].map((frame) => reader.read(frame));
  expect(heard.filter(Boolean)).toEqual([message]);
});
