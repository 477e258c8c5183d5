/*
 * Checks the launch lines for an external encoder, the signs of a failing graphics card, the cut
 * of long logs and the sample rates of the stream's sound. Destinations are made by
 * `normalizeStreamDestination`, so a test names only the fields it cares about. One test runs its
 * line in a real shell and therefore needs `sh`.
 */
import { execFileSync } from 'node:child_process';
import { expect, test } from 'vitest';
import { normalizeStreamDestination } from './default-destinations.ts';
import { encoderLaunchLines, isHardwareEncoderFailure, logTail } from './encoder.ts';
import { streamAudioContextOptions } from './stream-audio.ts';
import { defaultStreamingSettings as settings } from './streaming-settings.ts';

const destination = (own: object) =>
  normalizeStreamDestination({ enabled: true, ingestUrl: ' rtmp://live.example/app// ', streamKey: 'key ', ...own }, 0);

test('a launch line for each destination that is switched on and filled in', () => {
  const destinations = [destination({ enabled: false }), destination({ streamKey: '' }), destination({})];
  expect(encoderLaunchLines({ settings, destinations })).toEqual([
    'corvellan-encoder --engine ffmpeg --source program --fps 30 --video-bitrate 2800 --audio-bitrate 160 ' +
      '--audio-source master-bus --audio-codec aac --sample-rate 48000 --audio-channels 2 --bit-depth 24 --buffer 128 ' +
      '--keyint 2 --hardware --reconnect --rtmp "rtmp://live.example/app/key"',
  ]);
  const other = {
    ...settings,
    encoderEngine: 'gstreamer',
    recordingMode: 'stream-and-record',
    recordingPath: '',
  } as const;
  // A list that is passed in is not filtered, so the destination without a key gets a line too. It
  // shows `STREAM_KEY` even with masking on, and the file numbers count within this shorter list.
  const lines = encoderLaunchLines({ settings: other, destinations }, destinations.slice(1), true);
  expect(lines.map((line) => line.split(' --hardware ')[1])).toEqual([
    '--rtmp "rtmp://live.example/app/STREAM_KEY" --record "Corvellan Recordings/corvellan-youtube-1.mp4"',
    '--rtmp "rtmp://live.example/app/********" --record "Corvellan Recordings/corvellan-youtube-2.mp4"',
  ]);
});

test('nothing in a destination runs when its line is pasted into a shell', () => {
  const ingestUrl = 'rtmp://live.example/$(id)`id`!!\\";id;"';
  const [line = ''] = encoderLaunchLines({ settings, destinations: [destination({ ingestUrl })] });
  // `printf` takes the encoder's place and prints each argument on its own line, so the last two
  // show what the shell made of the quoted URL.
  const words = execFileSync('sh', ['-c', line.replace('corvellan-encoder', "printf '%s\\n'")], { encoding: 'utf8' });
  expect(words.trim().split('\n').slice(-2)).toEqual(['--rtmp', `${ingestUrl}/key`]);
});

// The second log names a hardware encoder, but its error stands on the next line and so isn't
// blamed on the card.
test.each([
  ['[h264_nvenc @ 0x1] Error while opening', true],
  ['using h264_qsv\nError: connection refused', false],
  ['Cannot load nvcuda.dll', true],
  ['No NVENC capable devices found', true],
  ['mfx_err_unsupported', true],
  [undefined, false],
])('%j blames the graphics card: %s', (log, blames) => expect(isHardwareEncoderFailure(log)).toBe(blames));

test('a report keeps the end of a log, and nothing that is none', () => {
  // The 16,381 letters and the three of `end` make exactly 16,384, so `start` is cut off.
  expect(logTail(`start${'x'.repeat(16_381)}end`)).toBe(`${'x'.repeat(16_381)}end`);
  expect(logTail(7)).toBe('');
});

test('the stream’s sound takes the rates that a browser can', () => {
  // Both ends of the range must pass; 7999 lies just below it.
  expect([8000, 192_000].map((rate) => streamAudioContextOptions(rate).sampleRate)).toEqual([8000, 192_000]);
  expect(() => streamAudioContextOptions(7999)).toThrow('Unsupported stream audio sample rate');
});
