/*
 * Describes the chains of effects on strips and checks unknown data before it is taken for them. A
 * state maps strip ids to lists of inserts; each insert carries a kind, and the catalogue's
 * parameters for that kind say which values it may hold. The chain check goes strip by strip and
 * passes each insert to one check of its own, which refuses by throwing. The guards at the end are
 * built on those same checks. Stored values may lack optional keys, so readers fill the gaps with
 * the defaults.
 */
import {
  growingAs,
  isAnyRecord,
  isAnything,
  isFlag,
  isListOf,
  isOneOf,
  isRecordOf,
  isRecordWithEach,
  isTextLike,
  isTextUpTo,
  isWithin,
  passes,
} from '../../../shared/check.ts';
import { asRecord, isRecord } from '../../../shared/record.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import { type EffectKind, effectCatalog, isEffectKind, parametersOf } from './effect-catalog.ts';
import { isSwitch } from './effect-parameter.ts';

export type EffectValues = Readonly<Record<string, number>>;

/** The room's noise as Music Denoise has learnt it: the mean power of each bin of a 2048-point spectrum. */
export type NoiseProfile = { readonly version: 1; readonly rate: number; readonly power: readonly number[] };

/** One of the program's own effects on a strip. */
export type BuiltinInsert = {
  readonly id: string;
  readonly kind: EffectKind;
  readonly bypass: boolean;
  readonly values: EffectValues;
  readonly profile?: NoiseProfile;
};

export type BuiltinChains = Readonly<Record<string, readonly BuiltinInsert[]>>;

/** As they are stored. `eqBypass`: the strips whose own equaliser is switched off. */
export type BuiltinInsertState = {
  readonly chains: BuiltinChains;
  readonly eqBypass: Readonly<Record<string, boolean>>;
};

/**
 * With no values given, each parameter takes its default, the optional ones too, so a new insert
 * is complete. The id must differ from those already in the chain, or validation refuses the
 * chain.
 */
export function newBuiltinInsert(kind: EffectKind, newId: () => string): BuiltinInsert {
  return { id: newId(), kind, bypass: false, values: effectValues({ kind, values: {} }) };
}

/** For a return: the dry voice reaches the master on its own way, and would be there twice. */
export const wetInsert = (insert: BuiltinInsert): BuiltinInsert =>
  'mix' in insert.values && !effectCatalog[insert.kind].isLaidOver
    ? { ...insert, values: { ...insert.values, mix: 1 } }
    : insert;

/** Every value of the insert: the default where it holds none. */
export function effectValues({ kind, values }: Pick<BuiltinInsert, 'kind' | 'values'>): EffectValues {
  // Goes through the parameters of the kind and not the stored keys, so a key that the kind
  // doesn't have is dropped. A stored 0 stays, as only a missing value falls back to the default.
  return Object.fromEntries(
    Object.entries(parametersOf(kind)).map(([key, parameter]) => {
      const value = values[key] ?? parameter.value;
      // A value between two positions is settled here: a switch at 0.5 becomes 1, and at 0.4 it
      // becomes 0.
      return [key, parameter.isWhole || isSwitch(parameter) ? Math.round(value) : value];
    }),
  );
}

export const MOST_INSERTS = 16;

export const isNoiseProfile = isRecordOf<NoiseProfile>({
  version: isOneOf([1]),
  rate: isWithin(8000, 192_000),
  // A real signal's 2048-point spectrum has 2048 / 2 + 1 = 1025 distinct bins, from 0 Hz to half
  // the rate.
  power: (value): value is readonly number[] => isListOf(isWithin(0, 1_000_000))(value) && value.length === 1025,
});

/** Its values and its profile have sentences of their own. */
export const isInsertFrame = isRecordOf<BuiltinInsert>({
  id: isTextUpTo(80),
  kind: isEffectKind,
  bypass: isFlag,
  values: isAnyRecord,
  profile: growingAs(isAnything, isNoiseProfile),
});

const isStripId = isTextLike(/^[\w-]{1,120}$/);

export function validateBuiltinChains(chains: unknown): asserts chains is BuiltinChains {
  refuseUnless(isRecord(chains) && Object.keys(chains).length <= 2048, 'Invalid built-in inserts');
  for (const [stripId, chain] of Object.entries(chains)) {
    refuseUnless(
      isStripId(stripId) && Array.isArray(chain) && chain.length <= MOST_INSERTS,
      'Maximum 16 additional built-in inserts per strip',
    );
    // A new set for each strip: two strips may hold the same insert id, one chain may not. An id
    // is added only once its insert has passed, so it is compared with those before it.
    const ids = new Set<string>();
    for (const insert of chain) ids.add(validateInsert(insert, ids));
  }
}

/**
 * The two records are checked apart, so a strip may have a bypass flag without a chain, or a chain
 * without a flag.
 */
export function validateBuiltinInsertState(state: unknown): asserts state is BuiltinInsertState {
  const { chains, eqBypass } = asRecord(state);
  validateBuiltinChains(chains);
  refuseUnless(
    isRecord(eqBypass) &&
      Object.keys(eqBypass).length <= 2048 &&
      Object.entries(eqBypass).every(([stripId, flag]) => isStripId(stripId) && isFlag(flag)),
    'Invalid EQ bypass state',
  );
}

export const isBuiltinChains = passes<BuiltinChains>(validateBuiltinChains, isRecordWithEach(isListOf(isInsertFrame)));

export const isBuiltinInsertState = passes<BuiltinInsertState>(
  validateBuiltinInsertState,
  isRecordOf<BuiltinInsertState>({ chains: isBuiltinChains, eqBypass: isRecordWithEach(isFlag) }),
);

/** Answers with its id. */
function validateInsert(insert: unknown, takenIds: ReadonlySet<string>): string {
  // The frame has to hold before anything else is read: the kind is looked up in the catalogue
  // next, and the entries of the values are walked.
  refuseUnless(isInsertFrame(insert) && !takenIds.has(insert.id), 'Invalid built-in effect');
  const { id, kind, values, profile } = insert;
  const parameters = new Map(Object.entries(parametersOf(kind)));
  for (const [key, value] of Object.entries(values)) {
    // A key that the kind doesn't have finds no range and is refused, not ignored.
    const range = parameters.get(key);
    refuseUnless(range !== undefined && isWithin(range.min, range.max)(value), 'Invalid built-in effect parameter');
  }
  if (profile !== undefined) {
    refuseUnless(kind === 'denoise', 'Noise profile belongs to Denoise');
    refuseUnless(isNoiseProfile(profile), 'Invalid learned noise profile');
  }
  // The loop above sees only the keys that are there, so the absent ones are looked for here. An
  // optional one may be absent, and effectValues gives it its default.
  refuseUnless(
    [...parameters].every(([key, { optional }]) => optional || key in values),
    'Missing built-in parameter',
  );
  return id;
}
