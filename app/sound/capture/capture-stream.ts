/*
 * Parses a helper's output as it arrives, in chunks of any size, and keeps the sound until someone
 * reads it. Each write joins the new bytes to the unparsed rest, takes the header line once, then
 * cuts off as many whole packets as there are. They wait in a queue of limited length, which a
 * read empties into one block of float samples.
 */
import { isRecordOf, isWholeWithin } from '../../shared/check.ts';
import {
  type CaptureBlock,
  type CaptureFormat,
  MOST_PACKET_FRAMES,
  PACKET_HEAD_BYTES,
} from '../../shared/native-capture.ts';
import { Refusal, refuseUnless } from '../../shared/refusal.ts';

const LONGEST_HEADER = 4096;
const LONGEST_QUEUE_SECONDS = 0.25;
const LINE_FEED = 10;

export const isChannelCount = isWholeWithin(1, 64);
export const isCaptureRate = isWholeWithin(8000, 192_000);
export const isCaptureFormat = isRecordOf({ channels: isChannelCount, sampleRate: isCaptureRate });

/** What a capture helper writes: a line with its format, then packets. Only the newest wait for their reader. */
export class CaptureStream {
  format: CaptureFormat | undefined;
  dropped = 0;
  /**
   * This and `dropped` are totals since the start; a read doesn't reset them, so a reader compares
   * them with its last values.
   */
  discontinuities = 0;
  #unparsed: Buffer = Buffer.alloc(0);
  #queue: Buffer[] = [];
  #queuedBytes = 0;

  /** Refuses what isn't such a stream. */
  write(bytes: Buffer): void {
    this.#unparsed = Buffer.concat([this.#unparsed, bytes]);
    this.format ??= this.#takeHeader();
    if (this.format) this.#takePackets(this.format);
  }

  /** All that waits. */
  read(): CaptureBlock {
    // Copied into fresh memory, as a packet can begin at a byte offset that isn't a multiple of 4,
    // where no Float32Array may start.
    const pcm = new Float32Array(this.#queuedBytes / 4);
    Buffer.concat(this.#queue).copy(new Uint8Array(pcm.buffer));
    for (let index = 0; index < pcm.length; index++) if (!Number.isFinite(pcm[index])) pcm[index] = 0;
    this.#queue = [];
    this.#queuedBytes = 0;
    return { pcm, dropped: this.dropped, discontinuities: this.discontinuities };
  }

  #takeHeader(): CaptureFormat | undefined {
    const end = this.#unparsed.indexOf(LINE_FEED);
    // Without a line feed the whole rest counts as header, so one that never ends is refused past
    // 4096 bytes.
    refuseUnless((end < 0 ? this.#unparsed.length : end) <= LONGEST_HEADER, 'Invalid capture metadata');
    if (end < 0) return;
    let header: CaptureFormat;
    try {
      header = JSON.parse(this.#unparsed.toString('utf8', 0, end));
    } catch {
      throw new Refusal('Invalid capture metadata');
    }
    refuseUnless(isCaptureFormat(header), 'Invalid native capture format');
    this.#unparsed = this.#unparsed.subarray(end + 1);
    const { channels, sampleRate, mode, bufferFrames } = header;
    return { channels, sampleRate, mode, bufferFrames };
  }

  #takePackets({ channels, sampleRate }: CaptureFormat): void {
    const frameBytes = channels * 4;
    while (this.#unparsed.length >= PACKET_HEAD_BYTES) {
      const frames = this.#unparsed.readUInt32LE(0);
      refuseUnless(frames >= 1 && frames <= MOST_PACKET_FRAMES, 'Invalid capture packet');
      const end = PACKET_HEAD_BYTES + frames * frameBytes;
      // An incomplete packet stays in the rest, head included, and is read again from its start at
      // the next write.
      if (this.#unparsed.length < end) return;
      this.discontinuities += this.#unparsed.readUInt32LE(4) & 1;
      this.#queue.push(this.#unparsed.subarray(PACKET_HEAD_BYTES, end));
      this.#queuedBytes += frames * frameBytes;
      this.#unparsed = this.#unparsed.subarray(end);
      // At 48 kHz 12,000 frames may wait: with packets of 1000, the thirteenth pushes out the
      // first. `dropped` counts packets, not frames.
      while (this.#queuedBytes / frameBytes > sampleRate * LONGEST_QUEUE_SECONDS) {
        this.#queuedBytes -= this.#queue.shift()?.length ?? 0;
        this.dropped += 1;
      }
    }
  }
}
