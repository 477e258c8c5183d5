import { isByte } from '../../../../shared/check.ts';
import { type TimecodeFrame, timecodeFrame, unpackLabel } from './frame.ts';

const QUARTER_FRAME = 0xf1;
const PIECES = 8;

/** Bytes 2 (the device) and 5 to 8 (the label) may be anything. */
const isFullFrame = (bytes: readonly number[]): boolean =>
  bytes.length === 10 &&
  bytes[0] === 0xf0 &&
  bytes[1] === 0x7f &&
  bytes[3] === 1 &&
  bytes[4] === 1 &&
  bytes[9] === 0xf7;

const isInOrder = (pieces: readonly number[]): boolean =>
  pieces.length === PIECES && pieces.every((data, place) => data >> 4 === place);

/** Reads MIDI time code. A label is taken as it arrives, without the two frames that it was on its way. */
export class MtcDecoder {
  /** The data bytes of the last quarter frames, oldest first. */
  #pieces: readonly number[] = [];
  #previous: TimecodeFrame | undefined;

  /** The frame that this message completes. */
  push(bytes: readonly number[], now: number): TimecodeFrame | undefined {
    if (!bytes.every(isByte)) return undefined;
    if (isFullFrame(bytes)) return this.#decode(bytes.slice(5, 9), 'locate', now);
    const [status, data = 0] = bytes;
    if (bytes.length !== 2 || status !== QUARTER_FRAME || data > 127) return undefined;

    // Only pieces 0 to 7, or 7 to 0, belong to one label. Any other eight are halves of two.
    this.#pieces = [...this.#pieces, data].slice(-PIECES);
    const direction = data >> 4 === 0 ? 'reverse' : 'forward';
    const pieces = direction === 'reverse' ? this.#pieces.toReversed() : this.#pieces;
    if (!isInOrder(pieces)) return undefined;
    const part = (low: number, highBits: number) =>
      ((pieces[low] ?? 0) & 15) | (((pieces[low + 1] ?? 0) & highBits) << 4);
    return this.#decode([part(6, 7), part(4, 3), part(2, 3), part(0, 1)], direction, now);
  }

  #decode(packed: readonly number[], direction: TimecodeFrame['direction'], now: number): TimecodeFrame | undefined {
    this.#pieces = [];
    const { label, code } = unpackLabel(packed);
    const frame = timecodeFrame(label, code, direction, now, this.#previous);
    this.#previous = frame ?? this.#previous;
    return frame;
  }
}
