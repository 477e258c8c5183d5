/** What travels between a page and the host. Each ask has one answer or one failure; a push has none. */
export type BridgeMessage =
  | { readonly kind: 'ask'; readonly id: number; readonly name: string; readonly value?: unknown }
  | { readonly kind: 'answer'; readonly id: number; readonly value?: unknown }
  | { readonly kind: 'failure'; readonly id: number; readonly name: string; readonly message: string }
  | { readonly kind: 'push'; readonly name: string; readonly value?: unknown };

/**
 * The first frame of a message; `parts` names the binary members of its value, which follow in this order. A long member
 * comes in pieces, its name once for each.
 */
type Head = { readonly message: BridgeMessage; readonly parts: readonly string[] };

type Part = Uint8Array<ArrayBuffer>;

/** A whole project in one frame would keep the socket, and its memory, to itself. */
const LONGEST_PIECE = 256 * 1024;

/**
 * The frames of one message, to be sent in one go: its head in JSON, then each binary member of its value as it is. A
 * binary array deeper inside a value doesn't travel.
 */
export function toFrames(message: BridgeMessage): readonly [head: string, ...parts: Part[]] {
  const value = membersOf(message);
  const parts = Object.entries(value).filter((entry): entry is [string, Part] => entry[1] instanceof Uint8Array);
  if (!parts.length) return [JSON.stringify({ message, parts: [] } satisfies Head)];
  const names = new Set(parts.map(([name]) => name));
  const rest = Object.fromEntries(Object.entries(value).filter(([name]) => !names.has(name)));
  const pieces = parts.flatMap(([name, part]) => piecesOf(part).map((piece) => [name, piece] as const));
  return [
    JSON.stringify({ message: withValue(message, rest), parts: pieces.map(([name]) => name) }),
    ...pieces.map(([, piece]) => piece),
  ];
}

function piecesOf(part: Part): readonly Part[] {
  const count = Math.max(1, Math.ceil(part.length / LONGEST_PIECE));
  return Array.from({ length: count }, (_, index) => part.subarray(index * LONGEST_PIECE, (index + 1) * LONGEST_PIECE));
}

function joined(pieces: readonly Part[]): Part {
  const [first] = pieces;
  if (first && pieces.length === 1) return first;
  const whole = new Uint8Array(pieces.reduce((length, piece) => length + piece.length, 0));
  let end = 0;
  for (const piece of pieces) {
    whole.set(piece, end);
    end += piece.length;
  }
  return whole;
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
    const received = this.#parts;
    const binary = [...new Set(parts)].map(
      (name) => [name, joined(received.filter((_, index) => parts[index] === name))] as const,
    );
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
