import type { Loose } from '../shared/record.ts';
import { Refusal } from '../shared/refusal.ts';

/** Renders web links off the screen. Idle: it opens none. */
export class WebSources {
  async read(_request: Loose): Promise<unknown> {
    throw new Refusal('Web Link is unavailable');
  }

  dispose(): void {}
}
