import { asRecord } from '../shared/record.ts';
import { Refusal } from '../shared/refusal.ts';

const FULL = 'The disk is full';
const SILENT = 'The disk doesn’t answer, and may be unplugged';
const LOCKED = 'The folder can’t be written to';

const words: Readonly<Record<string, string>> = {
  ENOSPC: FULL,
  EDQUOT: FULL,
  ENOENT: 'The folder isn’t there any more, and its disk may be unplugged',
  EIO: SILENT,
  ENODEV: SILENT,
  ENXIO: SILENT,
  EROFS: LOCKED,
  EACCES: LOCKED,
  EPERM: LOCKED,
};

/** What the system reports of a disk, in the operator's words. Anything else stays as it is. */
export function inDiskWords(problem: unknown): unknown {
  const sentence = words[String(asRecord(problem).code)];
  return sentence ? new Refusal(sentence) : problem;
}
