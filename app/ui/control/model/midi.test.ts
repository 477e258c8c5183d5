/*
 * Tests the MIDI helpers as pure functions: bytes to messages, conflicts between bindings, encoder
 * steps, scaling to a slider, stored mappings and feedback. The tables sit at the edges of ranges,
 * where a wrong mask, default or clamp would show.
 */
import { expect, test } from 'vitest';
import type { WorkspaceMidiBinding } from './bindings.ts';
import { feedbackStatus, midiFeedbackMessages } from './midi-feedback.ts';
import { decodeRelativeMidi } from './midi-input.ts';
import { hasMidiBindingConflict, parseMidiMessage } from './midi-message.ts';
import { readParameterBindings, valueWithin } from './parameter-binding.ts';

// The low half of the status byte is the channel less one, so 0xbf is channel 16. A note-off reads
// as 0 whatever its velocity. Two bytes, a pitch bend and a value above 127 give nothing.
test.each([
  [[0xbf, 7, 0], { channel: 16, type: 'cc', number: 7, value: 0 }],
  [[0x90, 60, 99], { channel: 1, type: 'note', number: 60, value: 99 }],
  [[0x81, 60, 64], { channel: 2, type: 'note', number: 60, value: 0 }],
  [[0xb0, 7], undefined],
  [[0xe0, 0, 64], undefined],
  [[0xb0, 7, 128], undefined],
])('the bytes %j', (bytes, message) => {
  expect(parseMidiMessage(bytes, 'a', 'Pads')).toEqual(message && { ...message, deviceId: 'a', deviceName: 'Pads' });
});

// A field that either side leaves unset matches anything. Number 0 is set, and must not be taken
// for absent.
test.each([
  [{}, true],
  [{ channel: 3, deviceName: 'Pads' }, true],
  [{ channel: 4 }, false],
  [{ number: 0 }, false],
])('a binding with %j answers the same message: %s', (fields, conflict) => {
  const candidate = { type: 'cc', number: 7, channel: 3 } as const;
  expect(hasMidiBindingConflict([{ type: 'cc', number: 7, ...fields }], candidate)).toBe(conflict);
});

// Steps are clamped to 16 either way: in two's complement 65 means 65 - 128 = -63 and gives -16,
// while 127 gives -1.
test.each([
  ['relative-twos-complement', [0, 1, 16, 0, -16, -1]],
  ['relative-binary-offset', [-16, -16, -1, 0, 1, 16]],
  ['relative-sign-magnitude', [0, 1, 16, 0, -1, -16]],
] as const)('an encoder in %s', (mode, clicks) => {
  expect([0, 1, 63, 64, 65, 127].map((value) => decodeRelativeMidi(value, mode))).toEqual(clicks);
});

// 64 lies just above the middle: 64 / 127 of 100 is about 50.4, which a step of 5 brings to 50.
// With step 0 the fraction remains.
test.each([
  [{ min: 0, max: 100, step: 5 }, [0, 50, 100]],
  [{ min: 1, max: 2, step: 0.1 }, [1, 1.5, 2]],
  [{ min: -1, max: 1, step: 0 }, [-1, 0.00787401574803, 1]],
])('a fader on a slider of %j', (range, values) => {
  expect([0, 64, 127].map((value) => valueWithin(range, value))).toEqual(values);
});

test('a stored mapping that can’t be read takes no other along', () => {
  const good = { id: 'x', device: 'a', channel: 1, type: 'cc', number: 7 };
  expect(readParameterBindings([null, { ...good, channel: 17 }, good])).toEqual([good]);
});

test('feedback sends one message an address, and none where its targets disagree', () => {
  const on = (command: string, trigger: string, more: Partial<WorkspaceMidiBinding> = { channel: 16 }) => ({
    id: '',
    input: '',
    label: '',
    command,
    trigger,
    ...more,
  });
  // On channel 16 the status is 144 + 15 = 159. `dark` gives 0 and `off` is clamped from -3 to 0,
  // so they agree; `dark` and `lit` want 0 and 127 on one address. The last three lack a channel,
  // a value and an absolute mode.
  const bindings = [
    on('dark', '144:9'),
    on('off', '144:9'),
    on('half', '144:10'),
    on('dark', '176:1'),
    on('lit', '176:1'),
    on('lit', '176:2', {}),
    on('gone', '176:3'),
    on('half', '176:4', { channel: 1, mode: 'relative-binary-offset' }),
  ];
  const values: Record<string, boolean | number> = { dark: false, off: -3, half: 63.5, lit: true };
  const plan = midiFeedbackMessages(bindings, (command) => values[command]);
  // Keys are sorted as text, which puts `159:10` before `159:9`.
  expect(plan.messages).toEqual([
    { key: '159:10', data: [159, 10, 64], commands: ['half'] },
    { key: '159:9', data: [159, 9, 0], commands: ['dark', 'off'] },
  ]);
  expect(feedbackStatus(plan)).toBe('Feedback active / 2 addresses / 1 conflict skipped / 3 unavailable mappings');
});
