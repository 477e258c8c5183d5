import type { Loose } from '../shared/record.ts';
import { Refusal } from '../shared/refusal.ts';

/** Runs VST3 plug-ins in processes of their own. Idle: no plug-in host is installed, so every chain is bypassed. */
export class Vst3Manager {
  async scan(): Promise<void> {}

  async request({ op, hide, chain }: Loose): Promise<unknown> {
    if (typeof op !== 'string') throw new Refusal('Invalid VST3 request');
    if (op === 'editor-dock' && hide === true && !chain) return true;
    throw new Refusal('Plugin chain unavailable; audio bypassed');
  }

  close(): void {}
}
