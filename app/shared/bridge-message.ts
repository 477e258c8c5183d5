import type { RefusalCode } from './refusal.ts';

/** What travels between a page and the host. Each ask has one answer or one failure; a push has none. */
export type BridgeMessage =
  | { readonly kind: 'ask'; readonly id: number; readonly name: string; readonly value?: unknown }
  | { readonly kind: 'answer'; readonly id: number; readonly value?: unknown }
  | {
      readonly kind: 'failure';
      readonly id: number;
      readonly name: string;
      readonly message: string;
      readonly code?: RefusalCode | undefined;
    }
  | { readonly kind: 'push'; readonly name: string; readonly value?: unknown };

const arrays = {
  Int8Array,
  Uint8Array,
  Uint8ClampedArray,
  Int16Array,
  Uint16Array,
  Int32Array,
  Uint32Array,
  Float32Array,
  Float64Array,
};
const arrayNames = Object.keys(arrays) as (keyof typeof arrays)[];

/** A binary member: the way to it from the message, what it is, and in how many frames it follows. */
type Member = {
  readonly path: readonly string[];
  readonly type: keyof typeof arrays | 'ArrayBuffer';
  readonly pieces: number;
};

/** The first frame of a message. Its binary members are `null` in it, and follow in this order. */
type Head = { readonly message: BridgeMessage; readonly parts: readonly Member[] };

type Part = Uint8Array<ArrayBuffer>;

/** A whole project in one frame would keep the socket, and its memory, to itself. */
const LONGEST_PIECE = 256 * 1024;

/**
 * The frames of one message, to be sent in one go: its head in JSON, then each typed array and `ArrayBuffer` of its value
 * as it is, wherever it stands.
 */
export function toFrames(message: BridgeMessage): readonly [head: string, ...parts: Part[]] {
  const parts: Member[] = [];
  const frames: Part[] = [];
  const path: string[] = [];

  /** Copies only what holds something binary. */
  function withoutBinary(value: unknown): unknown {
    if (!isObject(value)) return value;
    const binary = binaryOf(value);
    if (binary) {
      const pieces = piecesOf(binary.bytes);
      parts.push({ path: [...path], type: binary.type, pieces: pieces.length });
      frames.push(...pieces);
      return null;
    }
    // A plug-in's state is a list of millions of numbers.
    if (Array.isArray(value) && !value.some(isObject)) return value;
    let copy: object | undefined;
    for (const [name, member] of Object.entries(value)) {
      if (!isObject(member)) continue;
      path.push(name);
      const rest = withoutBinary(member);
      path.pop();
      if (rest === member) continue;
      copy ??= Array.isArray(value) ? [...value] : { ...value };
      Reflect.set(copy, name, rest);
    }
    return copy ?? value;
  }

  return [JSON.stringify({ message: withoutBinary(message), parts }), ...frames];
}

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null;

function binaryOf(value: object): { readonly type: Member['type']; readonly bytes: Part } | undefined {
  if (value instanceof ArrayBuffer) return { type: 'ArrayBuffer', bytes: new Uint8Array(value) };
  if (!ArrayBuffer.isView(value)) return;
  const type = arrayNames.find((name) => value instanceof arrays[name]) ?? 'Uint8Array';
  return { type, bytes: new Uint8Array(value.buffer as ArrayBuffer, value.byteOffset, value.byteLength) };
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
  #missing = 0;
  #frames: Part[] = [];

  /** The message that this frame completes. Throws when the other side speaks another language. */
  read(frame: string | ArrayBuffer): BridgeMessage | undefined {
    if (typeof frame === 'string') {
      this.#head = JSON.parse(frame) as Head;
      this.#missing = this.#head.parts.reduce((sum, { pieces }) => sum + pieces, 0);
    } else {
      this.#frames.push(new Uint8Array(frame));
      this.#missing -= 1;
    }
    if (!this.#head) throw new Error('A part came before its head');
    if (this.#missing > 0) return;
    const { message, parts } = this.#head;
    const frames = this.#frames;
    this.#head = undefined;
    this.#frames = [];
    for (const { path, type, pieces } of parts)
      put(message, path, asType(type, joined(frames.splice(0, pieces)).buffer));
    return message;
  }
}

function asType(type: Member['type'], buffer: ArrayBuffer): object {
  if (type === 'ArrayBuffer') return buffer;
  if (!arrayNames.includes(type)) throw new Error('A part is of no known type');
  return Reflect.construct(arrays[type], [buffer]);
}

/** Only into a place that the message has itself: the way is the sender's word. */
function put(holder: unknown, [name = '', ...further]: readonly string[], member: object): void {
  if (!isObject(holder) || !Object.hasOwn(holder, name)) throw new Error('A part has no place');
  if (further.length === 0) Reflect.set(holder, name, member);
  else put(Reflect.get(holder, name), further, member);
}
