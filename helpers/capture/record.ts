import { createInterface } from 'node:readline';
import { type CaptureFormat, MOST_PACKET_FRAMES, PACKET_HEAD_BYTES } from '../../app/shared/native-capture.ts';
import { type Source, startTool } from './sources.ts';

const PIECE_MS = 10;

/** Writes the source's format, then its sound, until the source or the reader is gone. */
export function record({ index, name, channels, sampleRate, channelMap }: Source): void {
  const end = () => process.exit();
  process.stdout.on('error', end);

  // When a source goes, the server hands its listeners another without a word.
  const news = startTool('pactl', 'subscribe').on('error', end).on('exit', end);
  createInterface(news.stdout).on('line', (line) => line === `Event 'remove' on source #${index}` && end());

  const listener = startTool(
    ...['parec', '--raw', '--format=float32le', '--no-remix', `--latency-msec=${PIECE_MS}`, '--client-name=Corvellan'],
    ...[`--device=${name}`, `--rate=${sampleRate}`, `--channels=${channels}`, `--channel-map=${channelMap}`],
  );
  listener.on('error', end).on('exit', end);

  const format: CaptureFormat = {
    channels,
    sampleRate,
    mode: 'shared',
    bufferFrames: Math.round((sampleRate * PIECE_MS) / 1000),
  };
  listener.stdout.once('data', () => process.stdout.write(`${JSON.stringify(format)}\n`));

  const frameBytes = channels * 4;
  let waiting: Buffer = Buffer.alloc(0);
  listener.stdout.on('data', (piece: Buffer) => {
    waiting = Buffer.concat([waiting, piece]);
    while (waiting.length >= frameBytes) {
      const frames = Math.min(Math.floor(waiting.length / frameBytes), MOST_PACKET_FRAMES);
      const head = Buffer.alloc(PACKET_HEAD_BYTES);
      head.writeUInt32LE(frames);
      process.stdout.write(Buffer.concat([head, waiting.subarray(0, frames * frameBytes)]));
      waiting = waiting.subarray(frames * frameBytes);
    }
  });
}
