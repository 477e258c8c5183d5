import { Refusal } from './refusal.ts';

export type UpdateState = {
  readonly phase: 'idle' | 'checking' | 'downloading' | 'ready' | 'installing' | 'error';
  /** The version that runs. */
  readonly current: string;
  /** The version that the service offers, once it has answered. */
  readonly latest?: string;
  readonly available: boolean;
  /** The program can fetch and install it by itself. */
  readonly automatic: boolean;
  /** Where the operator fetches it by hand, on a system that has such an installer. */
  readonly link?: string;
  /** 0 to 100. */
  readonly progress: number;
  readonly message: string;
};

const NUMBER = '(0|[1-9]\\d*)';
const VERSION = new RegExp(`^${NUMBER}\\.${NUMBER}\\.${NUMBER}(?:-([0-9A-Za-z.-]+))?$`);

export function parseVersion(text: unknown): { readonly core: readonly string[]; readonly pre?: readonly string[] } {
  const match = typeof text === 'string' && text.length <= 80 && VERSION.exec(text);
  if (!match) throw new Refusal('Invalid update version');
  return { core: match.slice(1, 4), pre: match[4]?.split('.') };
}

/** By the precedence of Semantic Versioning. */
export function newerVersion(candidate: string, current: string): boolean {
  const [one, other] = [parseVersion(candidate), parseVersion(current)];
  const order = compareLists(one.core, other.core);
  if (order !== 0) return order > 0;
  // A release outranks its pre-releases.
  return one.pre && other.pre ? compareLists(one.pre, other.pre) > 0 : other.pre !== undefined;
}

function compareLists(one: readonly string[], other: readonly string[]): number {
  const orders = one.slice(0, other.length).map((name, index) => compareNames(name, other[index] ?? ''));
  return orders.find((order) => order !== 0) ?? one.length - other.length;
}

function compareNames(one: string, other: string): number {
  const [isNumber, otherIsNumber] = [/^\d+$/.test(one), /^\d+$/.test(other)];
  if (isNumber !== otherIsNumber) return isNumber ? -1 : 1;
  if (isNumber) return Number(BigInt(one) - BigInt(other));
  return Number(one > other) - Number(one < other);
}
