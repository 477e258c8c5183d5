import { describe, expect, test } from 'vitest';
import { mmc, mmcLocate, timecodeFrom } from '../../testing/timecode.ts';
import { TimecodeChasePolicy } from './chase-policy.ts';
import { formatTimecode } from './frame.ts';
import { TimecodeLockPolicy } from './lock-policy.ts';
import { MidiClockFollower } from './midi-clock.ts';
import { gateMmcCommand, parseMmc } from './mmc.ts';
import { MtcDecoder } from './mtc-decoder.ts';

/** Ten milliseconds a message, as at 25 fps. */
function listen(messages: readonly number[][]) {
  const [decoder, policy] = [new MtcDecoder(), new TimecodeLockPolicy()];
  const frames = messages.flatMap((bytes, index) => decoder.push(bytes, index * 10) ?? []);
  return { frames, policy, locks: frames.map((frame) => policy.observe(frame)) };
}

describe('MIDI time code', () => {
  // It runs over the turn of a second and of a minute, where halves of two labels differ most.
  const stream = timecodeFrom(59 * 25 + 15, 12);
  const positions = Array.from({ length: 12 }, (_, index) => (59 * 25 + 15 + 2 * index) / 25);

  test.each([1, 2, 3, 4, 5, 6, 7])(
    'joined %i pieces into a label, it locks and stays locked, either way round',
    (piece) => {
      for (const [direction, messages, wanted] of [
        ['forward', stream, positions],
        ['reverse', stream.toReversed(), positions.toReversed()],
      ] as const) {
        const { frames, locks } = listen(messages.slice(piece));
        expect(frames).toMatchObject(wanted.slice(1).map((position) => ({ position, direction })));
        expect(locks).toEqual(['acquiring', 'acquiring', ...Array(9).fill('locked')]);
      }
    },
  );

  test('a lost piece costs one label; a locate and a jump cost the lock', () => {
    expect(listen(stream.toSpliced(34, 1)).frames.map(({ position }) => position)).toEqual(positions.toSpliced(4, 1));
    const locate = [0xf0, 0x7f, 9, 1, 1, (2 << 5) | 1, 2, 3, 4, 0xf7];
    const { frames, locks } = listen([...stream.slice(0, 24), ...timecodeFrom(0, 3), locate]);
    expect(locks.join()).toBe('acquiring,acquiring,locked,acquiring,acquiring,locked,acquiring');
    expect(frames[3]?.discontinuity).toBe(true);
    expect(frames.map(formatTimecode).at(-1)).toBe('01:02:03;04');
  });

  test('silence is held, then lost', () => {
    const { policy } = listen(stream.slice(0, 24));
    expect([400, 401, 1200, 1201].map((ms) => policy.status(230 + ms))).toEqual(['locked', 'held', 'held', 'lost']);
  });
});

test('the chase recalls each marker once, holds, and releases once', () => {
  const markers = [
    { id: 'a', time: 10, sceneId: 'early', name: '' },
    { id: 'b', time: 10, sceneId: 'verse', name: '' },
    { id: 'c', time: 20, sceneId: 'chorus', name: '' },
  ];
  const chase = new TimecodeChasePolicy();
  const steps = [
    ['acquiring', 12, undefined],
    ['locked', 12, { type: 'scene', id: 'verse' }],
    ['locked', 13, undefined],
    ['held', 25, undefined],
    ['locked', 25, { type: 'scene', id: 'chorus' }],
    ['lost', 25, { type: 'release', keepsPlaces: true }],
    ['lost', 25, undefined],
  ] as const;
  for (const [lock, position, command] of steps) {
    expect(chase.evaluate(true, true, lock, position, markers).command).toEqual(command);
  }
  expect(chase.evaluate(true, false, 'locked', 12, markers).command).toBeUndefined();
});

test('a MIDI clock tells its tempo after a beat, keeps it when lost, and begins anew after a gap', () => {
  const follower = new MidiClockFollower();
  let now = 0;
  const tick = (ms: number) => {
    now += ms;
    return follower.push([0xf8], now);
  };
  follower.push([0xfa], now);
  const heard = Array.from({ length: 25 }, (_, index) => tick(index % 2 ? 20.8 : 20.9));
  expect(heard.at(-2)).toMatchObject({ clock: 'acquiring', bpm: undefined });
  expect(heard.at(-1)).toEqual({ command: 'start', ticks: 25, clock: 'locked', bpm: 119.9 });
  expect(follower.status(now + 1001)).toMatchObject({ clock: 'lost', bpm: 119.9 });
  expect(tick(300).clock).toBe('acquiring');
});

test.each([
  ['deferred play', mmc(3), { type: 'play' }, 'MMC play applied to the composition timeline'],
  ['record', mmc(6), undefined, 'MMC record strobe is monitor-only and was not executed'],
  ['locate', mmcLocate(1, 0, 10, 15, 50), { type: 'locate', position: 10.62 }, 'MMC locate applied at 10.620 seconds'],
  ['locate past the end', mmcLocate(3, 0, 31, 0), undefined, 'MMC locate is outside the current composition'],
])('machine control: %s', (_, bytes, command, reason) => {
  const message = parseMmc(bytes);
  expect(message && gateMmcCommand(true, 'port', message, 30)).toEqual({ command, reason });
});

test.each([
  ['a byte too many', mmc(2, 0)],
  ['an unknown command', mmc(8)],
  ['a label that drop-frame skips', mmcLocate(2, 1, 0, 1)],
  ['frame 25 of 25', mmcLocate(1, 0, 0, 25)],
])('%s is no machine control', (_, bytes) => expect(parseMmc(bytes)).toBeUndefined());
