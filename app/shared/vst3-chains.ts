import {
  type Check,
  isByte,
  isFlag,
  isListOf,
  isOptional,
  isRecordOf,
  isRecordWithEach,
  isText,
  isTextLike,
  isTextUpTo,
  passes,
} from './check.ts';
import { asRecord, isRecord } from './record.ts';
import { refuseUnless } from './refusal.ts';

/** One plug-in on a strip. */
export type Vst3Insert = {
  readonly path: string;
  readonly classId: string;
  readonly name: string;
  readonly vendor?: string;
  readonly bypass?: boolean;
  readonly instrument?: boolean;
  /** Its own settings, as bytes. */
  readonly state?: { readonly component?: readonly number[]; readonly controller?: readonly number[] };
};

export type Vst3Chains = Readonly<Record<string, readonly Vst3Insert[]>>;

export const MOST_PLUGINS = 8;

/** Doesn't look at its state. */
export const isVst3Insert: Check<Vst3Insert> = isRecordOf<Omit<Vst3Insert, 'vendor' | 'state'>>({
  path: isTextUpTo(4096),
  classId: isTextLike(/^[0-9a-f]{32}$/i),
  name: isText,
  bypass: isOptional(isFlag),
  instrument: isOptional(isFlag),
});

const isStatePart = ([part, bytes]: [string, unknown]): boolean =>
  ['component', 'controller'].includes(part) &&
  Array.isArray(bytes) &&
  bytes.length <= 8 * 2 ** 20 &&
  bytes.every(isByte);

export const isVst3State = (state: unknown): boolean => isRecord(state) && Object.entries(state).every(isStatePart);

export function validateVst3Chains(chains: unknown): asserts chains is Vst3Chains {
  refuseUnless(isRecord(chains) && Object.keys(chains).length <= 2048, 'Invalid VST3 snapshot');
  for (const [id, chain] of Object.entries(chains)) {
    refuseUnless(id.length <= 120 && Array.isArray(chain) && chain.length <= MOST_PLUGINS, 'Invalid VST3 chain');
    for (const insert of chain) {
      refuseUnless(isVst3Insert(insert), 'Invalid VST3 insert');
      const { state = {} } = asRecord(insert);
      refuseUnless(isVst3State(state), 'Invalid VST3 state');
    }
  }
}

export const isVst3Chains = passes<Vst3Chains>(validateVst3Chains, isRecordWithEach(isListOf(isVst3Insert)));
