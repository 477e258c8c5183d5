import { isFlag, isListOf, isOneOf, isRecordOf, isTextUpTo, isWithin } from '../../../shared/check.ts';
import { asRecord, isRecord } from '../../../shared/record.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import { type EffectKind, effectCatalog, isEffectKind } from './effect-catalog.ts';

/** The room's noise as Music Denoise has learnt it: the mean power of each bin of a 2048-point spectrum. */
type NoiseProfile = { readonly version: 1; readonly rate: number; readonly power: readonly number[] };

/** One of the program's own effects on a strip. */
export type BuiltinInsert = {
  readonly id: string;
  readonly kind: EffectKind;
  readonly bypass: boolean;
  readonly values: Readonly<Record<string, number>>;
  readonly profile?: NoiseProfile;
};

export type BuiltinChains = Readonly<Record<string, readonly BuiltinInsert[]>>;

export function newBuiltinInsert(kind: EffectKind, newId: () => string): BuiltinInsert {
  const defaults = Object.entries(effectCatalog[kind].parameters).map(([key, { value }]) => [key, value]);
  return { id: newId(), kind, bypass: false, values: Object.fromEntries(defaults) };
}

const isNoiseProfile = isRecordOf<NoiseProfile>({
  version: isOneOf([1]),
  rate: isWithin(8000, 192_000),
  power: (value): value is readonly number[] => isListOf(isWithin(0, 1_000_000))(value) && value.length === 1025,
});

export function validateBuiltinChains(chains: unknown): asserts chains is BuiltinChains {
  refuseUnless(isRecord(chains) && Object.keys(chains).length <= 2048, 'Invalid built-in inserts');
  for (const [stripId, chain] of Object.entries(chains)) {
    refuseUnless(
      /^[\w-]{1,120}$/.test(stripId) && Array.isArray(chain) && chain.length <= 16,
      'Maximum 16 additional built-in inserts per strip',
    );
    const ids = new Set<string>();
    for (const insert of chain) ids.add(validateInsert(insert, ids));
  }
}

/** Answers with its id. */
function validateInsert(insert: unknown, takenIds: ReadonlySet<string>): string {
  const { id, kind, bypass, values, profile } = asRecord(insert);
  refuseUnless(
    isEffectKind(kind) && isTextUpTo(80)(id) && !takenIds.has(id) && isFlag(bypass) && isRecord(values),
    'Invalid built-in effect',
  );
  const parameters = new Map(Object.entries(effectCatalog[kind].parameters));
  for (const [key, value] of Object.entries(values)) {
    const range = parameters.get(key);
    refuseUnless(range !== undefined && isWithin(range.min, range.max)(value), 'Invalid built-in effect parameter');
  }
  if (profile !== undefined) {
    refuseUnless(kind === 'denoise', 'Noise profile belongs to Denoise');
    refuseUnless(isNoiseProfile(profile), 'Invalid learned noise profile');
  }
  refuseUnless(
    [...parameters].every(([key, { optional }]) => optional || key in values),
    'Missing built-in parameter',
  );
  return id;
}
