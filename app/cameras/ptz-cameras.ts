import type { Loose } from '../shared/record.ts';
import { Refusal } from '../shared/refusal.ts';

/** Network cameras that pan, tilt and zoom. Idle: it knows none, and controls none. */
export class PtzCameras {
  /** False while the operator works in another program: the end of a move might never be heard. */
  motionAllowed = true;

  async handle({ op }: Loose): Promise<unknown> {
    if (typeof op !== 'string') throw new Refusal('Invalid PTZ request.');
    if (op === 'list') return { cameras: [], discovered: [], secureStorage: false, error: '' };
    throw new Refusal('PTZ control unavailable.');
  }

  async stopAll(): Promise<void> {}

  async close(): Promise<void> {}
}
