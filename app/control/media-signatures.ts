/*
 * Tells whether the first bytes of a file fit the media type it claims, by turning them into a
 * string and testing that.
 */
import type { RemoteMediaType } from '../shared/remote-relay.ts';

/**
 * The WebP test needs 12 bytes; the AVIF one searches the rest for its brand.
 */
export const HEAD_BYTES = 32;

/** How a file of each type begins, read as one character a byte. */
const signatures: Readonly<Record<RemoteMediaType, (head: string) => boolean>> = {
  'image/jpeg': (head) => head.startsWith('\xff\xd8\xff'),
  'image/png': (head) => head.startsWith('\x89PNG\r\n\x1a\n'),
  'image/gif': (head) => /^GIF8[79]a/.test(head),
  'image/webp': (head) => /^RIFF.{4}WEBP/s.test(head),
  'image/avif': (head) => /^.{4}ftyp.*avi[fs]/s.test(head),
  'video/mp4': (head) => /^.{4}ftyp/s.test(head),
  'video/quicktime': (head) => /^.{4}ftyp/s.test(head),
  'video/webm': (head) => head.startsWith('\x1a\x45\xdf\xa3'),
};

export const beginsAs = (type: RemoteMediaType, head: Uint8Array): boolean =>
  signatures[type](String.fromCharCode(...head));
