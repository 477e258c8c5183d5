/*
 * Lets a plug-in read, write and seek in a growing buffer as if it were a file. The callbacks
 * share one position, and length marks where the content ends, so that the spare room behind it is
 * neither read nor returned.
 */
import { Stream } from './abi/interfaces.ts';
import { type Address, bytesAt, NO, OK, ours, release, tell } from './abi/objects.ts';

/** Lends a plug-in a file in memory that holds these bytes. Answers with what it holds afterwards, if `use` went well. */
export function withStream(first: readonly number[], use: (stream: Address) => number): readonly number[] | undefined {
  let bytes = Buffer.from(first);
  let length = bytes.length;
  let position = 0;
  const stream = ours(Stream, {
    read(place, wanted, count) {
      const piece = bytes.subarray(position, Math.min(length, position + wanted));
      position += piece.copy(bytesAt(place, piece.length));
      return tell(count, 'int', piece.length);
    },
    write(place, size, count) {
      // Room for twice the need keeps small writes from copying each time: 4 bytes at position 8
      // of 10 make a buffer of 24, with length 12.
      if (position + size > bytes.length) bytes = Buffer.concat([bytes], (position + size) * 2);
      position += bytesAt(place, size).copy(bytes, position);
      length = Math.max(length, position);
      return tell(count, 'int', size);
    },
    seek(distance, from, reached) {
      const wanted = ([0, position, length][from] ?? 0) + Number(distance);
      if (wanted < 0) return NO;
      position = wanted;
      return tell(reached, 'int64', position);
    },
    tell: (place) => tell(place, 'int64', position),
  });
  const result = use(stream);
  release(stream);
  return result === OK ? Array.from(bytes.subarray(0, length)) : undefined;
}
