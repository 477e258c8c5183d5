import type { PlatformWindow } from '../platform/platform.ts';
import type { Loose } from '../shared/record.ts';
import { Refusal } from '../shared/refusal.ts';

/** The pictures of network cameras, leased to the windows that show them. Idle: it gives no lease. */
export class PtzVideo {
  async handle(_owner: PlatformWindow, _request: Loose): Promise<Loose> {
    throw new Refusal('Network video unavailable.');
  }

  release(_lease: string): void {}

  releaseOwner(_owner: PlatformWindow): void {}

  reset(_cameraId: unknown): void {}

  close(): void {}
}
