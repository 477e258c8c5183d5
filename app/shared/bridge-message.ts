/** What travels between a page and the host. Each ask has one answer or one failure; a push has none. */
export type BridgeMessage =
  | { readonly kind: 'ask'; readonly id: number; readonly name: string; readonly value?: unknown }
  | { readonly kind: 'answer'; readonly id: number; readonly value?: unknown }
  | { readonly kind: 'failure'; readonly id: number; readonly name: string; readonly message: string }
  | { readonly kind: 'push'; readonly name: string; readonly value?: unknown };

/** The first frame of a message; `parts` names the binary members of its value, which follow in this order. */
type Head = { readonly message: BridgeMessage; readonly parts: readonly string[] };

type Part = Uint8Array<ArrayBuffer>;

/**
 * The frames of one message, to be sent in one go: its head in JSON, then each binary member of its value as it is. A
 * binary array deeper inside a value doesn't travel.
 */
export function toFrames(message: BridgeMessage): readonly [head: string, ...parts: Part[]] {
  const value = membersOf(message);
  const parts = Object.entries(value).filter((entry): entry is [string, Part] => entry[1] instanceof Uint8Array);
  if (!parts.length) return [JSON.stringify({ message, parts: [] } satisfies Head)];
  const names = parts.map(([name]) => name);
  const rest = Object.fromEntries(Object.entries(value).filter(([name]) => !names.includes(name)));
  return [JSON.stringify({ message: withValue(message, rest), parts: names }), ...parts.map(([, part]) => part)];
}

/** Puts the messages of one socket together again. */
export class MessageReader {
  #head: Head | undefined;
  #parts: Part[] = [];

  /** The message that this frame completes. Throws when the other side speaks another language. */
  read(frame: string | ArrayBuffer): BridgeMessage | undefined {
    if (typeof frame === 'string') this.#head = JSON.parse(frame) as Head;
    else this.#parts.push(new Uint8Array(frame));
    if (!this.#head) throw new Error('A part came before its head');
    const { message, parts } = this.#head;
    if (this.#parts.length < parts.length) return;
    const binary = parts.map((name, index) => [name, this.#parts[index]] as const);
    this.#head = undefined;
    this.#parts = [];
    return binary.length ? withValue(message, { ...membersOf(message), ...Object.fromEntries(binary) }) : message;
  }
}

/** The members of a message's value; none when it isn't a record. */
function membersOf(message: BridgeMessage): Readonly<Record<string, unknown>> {
  const value = 'value' in message ? message.value : undefined;
  return typeof value === 'object' && value !== null && !Array.isArray(value) ? { ...value } : {};
}

function withValue(message: BridgeMessage, value: unknown): BridgeMessage {
  return { ...message, value } as BridgeMessage;
}
