import { clamp } from '../../../shared/clamp.ts';
import type { WorkspaceMidiBinding } from './bindings.ts';
import { isMidiChannel, isMidiValue } from './midi-message.ts';

export type MidiFeedbackMessage = {
  /** The status byte and the number. */
  readonly key: string;
  readonly data: readonly [status: number, number: number, value: number];
  readonly commands: readonly string[];
};

export type MidiFeedbackPlan = {
  readonly messages: readonly MidiFeedbackMessage[];
  /** Addresses whose bindings want different values: they get none. */
  readonly conflicts: number;
  /** Bindings that have nothing to show. */
  readonly omitted: number;
};

export function midiFeedbackValue(value: boolean | number | undefined): number | undefined {
  if (typeof value === 'boolean') return value ? 127 : 0;
  return value !== undefined && Number.isFinite(value) ? clamp(Math.round(value), 0, 127) : undefined;
}

/** What the lamps and motor faders of a controller should show. */
export function midiFeedbackMessages(
  bindings: readonly WorkspaceMidiBinding[],
  values: (command: string) => boolean | number | undefined,
): MidiFeedbackPlan {
  const byKey = new Map<string, MidiFeedbackMessage>();
  const disputed = new Set<string>();
  let omitted = 0;
  for (const binding of bindings) {
    const data = bytesOf(binding, midiFeedbackValue(values(binding.command)));
    if (!data) {
      omitted += 1;
      continue;
    }
    const key = `${data[0]}:${data[1]}`;
    const first = byKey.get(key) ?? { key, data, commands: [] };
    if (first.data[2] !== data[2]) disputed.add(key);
    byKey.set(key, { ...first, commands: [...new Set([...first.commands, binding.command])] });
  }
  const messages = [...byKey.values()].filter(({ key }) => !disputed.has(key));
  return { messages: messages.sort((a, b) => (a.key < b.key ? -1 : 1)), conflicts: disputed.size, omitted };
}

function bytesOf(binding: WorkspaceMidiBinding, value: number | undefined): MidiFeedbackMessage['data'] | undefined {
  const { trigger, channel, mode = 'absolute' } = binding;
  const [, kind, digits] = /^(176|144):(\d+)$/.exec(trigger) ?? [];
  const number = Number(digits);
  if (mode !== 'absolute' || value === undefined || !isMidiChannel(channel) || !isMidiValue(number)) return undefined;
  return [Number(kind) + channel - 1, number, value];
}

export function feedbackStatus({ messages, conflicts, omitted }: MidiFeedbackPlan): string {
  return [
    `Feedback active / ${messages.length} addresses`,
    conflicts > 0 && `${conflicts} conflict${conflicts > 1 ? 's' : ''} skipped`,
    omitted > 0 && `${omitted} unavailable mappings`,
  ]
    .filter(Boolean)
    .join(' / ');
}

/** Knows what the controller already shows. */
export class MidiFeedbackDeduper {
  readonly #sent = new Map<string, number>();

  /** Those that tell something new. They count as sent from now on. */
  changed(messages: readonly MidiFeedbackMessage[]): readonly MidiFeedbackMessage[] {
    const news = messages.filter(({ key, data }) => this.#sent.get(key) !== data[2]);
    for (const { key, data } of news) this.#sent.set(key, data[2]);
    return news;
  }

  reset(): void {
    this.#sent.clear();
  }
}
