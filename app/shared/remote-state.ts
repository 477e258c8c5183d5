/*
 * Describes the state that controllers see and checks unknown values against that description,
 * throwing a `Refusal` at the first breach. Control runs from the whole snapshot to each area,
 * then through its catalogs to their single items, and last to the area's own optional members.
 * The rule tables serve twice: they say how a member is checked, and their keys make up the list
 * of members that are allowed at all. A member added to a type therefore needs a rule too, or
 * every value that carries it is refused.
 */
import { isFlag, isOneOf, isTextUpTo, isWholeWithin, isWithin } from './check.ts';
import { isRecord, type Loose } from './record.ts';
import { Refusal } from './refusal.ts';
import {
  type BackgroundKind,
  backgroundKinds,
  isRemoteId,
  isRemoteScope,
  isShortString,
  type RemoteScope,
  SHORT_TEXT,
} from './remote-command.ts';

// What phones and agents see. A view that is too large is refused, never cut here: its scope keeps it within the limits.

export const LONGEST_CATALOG = 200;
export const BACKGROUNDS_A_PAGE = 60;
export const LONGEST_DETAIL = 240;
export const LONGEST_CUE_TEXT = 2400;
/**
 * Compared with the length of the JSON text, which counts UTF-16 units and not bytes.
 */
const LONGEST_STATE = 350_000;

/** One entry of a list that a controller shows. */
export type RemoteItem = {
  readonly id: string;
  readonly name: string;
  readonly value?: number;
  readonly muted?: boolean;
  readonly live?: boolean;
  readonly solo?: boolean;
  readonly loop?: boolean;
  readonly pan?: number;
  readonly kind?: string;
  readonly detail?: string;
  readonly duration?: number;
  readonly index?: number;
  readonly homeName?: string;
  readonly awayName?: string;
  readonly homeScore?: number;
  readonly awayScore?: number;
  readonly count?: number;
};

/**
 * The order here is the order of checking. Both the type and the allowed keys of a view derive
 * from this list.
 */
const remoteCatalogKeys = [
  'library',
  'backgrounds',
  'items',
  'groups',
  'fixtures',
  'channels',
  'timers',
  'pages',
  'effects',
  'scoreboards',
  'quizzes',
] as const;
const remoteSwitchKeys = [
  'enabled',
  'blackout',
  'live',
  'recording',
  'lyrics',
  'playing',
  'paused',
  'graphicsCleared',
  'muted',
  'receiveLibrary',
  'effectsBypassed',
  'uploadsEnabled',
] as const;
/** What commands echo in `expected`. */
const selectionKeys = [
  'libraryQuery',
  'backgroundQuery',
  'backgroundSelected',
  'selected',
  'program',
  'timeline',
  'revision',
  'fixture',
] as const;

/**
 * Turns a list of keys into optional members of one type, which works only because the lists are
 * `as const`.
 */
type Each<Keys extends readonly string[], T> = { readonly [Key in Keys[number]]?: T };

/** With `enabled` false the scope's commands are refused. */
export type RemoteAreaView = Each<typeof remoteCatalogKeys, readonly RemoteItem[]> &
  Each<typeof remoteSwitchKeys, boolean> &
  Each<typeof selectionKeys, string> & {
    readonly name: string;
    /**
     * Optional through the catalog keys but required here, and the intersection makes it required.
     */
    readonly items: readonly RemoteItem[];
    readonly backgroundKind?: BackgroundKind;
    readonly backgroundPage?: number;
    readonly backgroundTotal?: number;
    readonly previewText?: string;
    readonly programText?: string;
    readonly mode?: 'playlist' | 'layer';
    readonly master?: number;
    readonly monitor?: number;
    /** Milliseconds into a timeline. */
    readonly position?: number;
  };

/** A scope that no area publishes is absent. */
export type RemoteStateSnapshot = { readonly [Scope in RemoteScope]?: RemoteAreaView };

/** Optional members that share a check and its refusal. The first rule that fails gives the sentence. */
type Rule<T> = readonly [refusal: string, check: (value: unknown) => boolean, ...keys: (keyof T & string)[]];

const [isLevel, isTime, isIndex] = [isWithin(0, 1.25), isWithin(0, 1e12), isWholeWithin(0, 100_000)];

/**
 * Order matters when several members are wrong: with `count` 0 and `homeScore` -1, the refusal is
 * 'Invalid question count'.
 */
const itemRules: readonly Rule<RemoteItem>[] = [
  ['Invalid question count', isWholeWithin(1, 200), 'count'],
  ['Invalid team name', isTextUpTo(50), 'homeName', 'awayName'],
  ['Invalid team score', isWholeWithin(0, 9999), 'homeScore', 'awayScore'],
  ['Invalid item switch', isFlag, 'muted', 'live', 'solo', 'loop'],
  ['Invalid item value', isLevel, 'value'],
  ['Invalid item value', isWithin(-1, 1), 'pan'],
  ['Invalid item value', isTime, 'duration'],
  ['Invalid item value', isIndex, 'index'],
  ['Invalid item value', isTextUpTo(40), 'kind'],
  ['Invalid item value', isTextUpTo(LONGEST_DETAIL), 'detail'],
];

const viewRules: readonly Rule<RemoteAreaView>[] = [
  ['Invalid remote selection', isTextUpTo(SHORT_TEXT), ...selectionKeys],
  ['Invalid background library', isOneOf(backgroundKinds), 'backgroundKind'],
  ['Invalid background page', isIndex, 'backgroundPage', 'backgroundTotal'],
  ['Invalid remote switch', isFlag, ...remoteSwitchKeys],
  ['Invalid cue text', isTextUpTo(LONGEST_CUE_TEXT), 'previewText', 'programText'],
  ['Invalid remote level', isOneOf(['playlist', 'layer']), 'mode'],
  ['Invalid remote level', isLevel, 'master', 'monitor'],
  ['Invalid remote level', isTime, 'position'],
];

/**
 * Builds the set of keys once and returns the check. The two gaps in the pattern skip a rule's
 * sentence and its check. `others` are keys without a rule, which the caller must check itself. An
 * unknown key fails even if its value is undefined, since `Object.keys` lists it.
 */
function hasOnly<T>(rules: readonly Rule<T>[], ...others: readonly string[]) {
  const known = new Set([...others, ...rules.flatMap(([, , ...keys]) => keys)]);
  return (value: unknown): value is Loose => isRecord(value) && Object.keys(value).every((key) => known.has(key));
}

const hasItemKeys = hasOnly(itemRules, 'id', 'name');
const hasViewKeys = hasOnly(viewRules, 'name', ...remoteCatalogKeys);

/**
 * Undefined counts as absent and passes. Null doesn't: it goes to the check like any other value.
 */
function obey<T>(rules: readonly Rule<T>[], record: Loose): void {
  for (const [refusal, check, ...keys] of rules) {
    if (keys.some((key) => record[key] !== undefined && !check(record[key]))) throw new Refusal(refusal);
  }
}

export function validateRemoteItem(item: unknown): asserts item is RemoteItem {
  // The key check comes first because it also proves that the value is a record, so that `id` and
  // `name` can be read.
  if (!hasItemKeys(item) || !isRemoteId(item.id) || !isShortString(item.name)) throw new Refusal('Invalid remote item');
  obey(itemRules, item);
}

export function validateRemoteState(state: unknown): asserts state is RemoteStateSnapshot {
  // An empty record passes, as there is no area to check.
  if (!isRecord(state) || JSON.stringify(state).length > LONGEST_STATE) throw new Refusal('Invalid remote state');
  for (const [scope, view] of Object.entries(state)) {
    if (!isRemoteScope(scope) || !hasViewKeys(view) || !isShortString(view.name, 120)) {
      throw new Refusal('Invalid remote area');
    }
    for (const key of remoteCatalogKeys) {
      const catalog = view[key];
      // Any catalog but `items` may be absent. A missing `items` goes on to the next line and is
      // refused there, while an empty list passes.
      if (catalog === undefined && key !== 'items') continue;
      if (!Array.isArray(catalog) || catalog.length > LONGEST_CATALOG) throw new Refusal('Invalid remote catalog');
      for (const item of catalog) validateRemoteItem(item);
    }
    // Runs after the catalogs, so a bad item is reported before a bad level or switch.
    obey(viewRules, view);
  }
}
