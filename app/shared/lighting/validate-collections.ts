import {
  growingAs,
  isAnyList,
  isAnything,
  isFlag,
  isListOf,
  isNullOr,
  isNumber,
  isOneOf,
  isOptional,
  isRecordOf,
  isTextLike,
  isTextUpTo,
  isWholeWithin,
  isWithin,
  type Members,
} from '../check.ts';
import { asRecord, isRecord, type Loose } from '../record.ts';
import {
  effectWaveforms,
  type LightingCue,
  type LightingCueList,
  type LightingEffect,
  type LightingMidiBinding,
  type LightingPalette,
  type MediaTimelineMarker,
  midiActionKinds,
  profileCanPlay,
  type ShowCollections,
} from './collections.ts';
import { maxCueDurationMs } from './durations.ts';
import { isFadeCurve } from './fade.ts';
import { profilesByFixture } from './fixtures.ts';
import { type FixtureProfile, profileHasAttribute } from './profiles.ts';
import type { LightingShow, ShowPatch } from './show.ts';
import { isList, isNumberInRange, isSafeId, isShowName, isUnitNumber, seenBefore } from './values.ts';

const isCue = isRecordOf<LightingCue>({
  id: isSafeId,
  number: isTextLike(/^\d{1,5}(\.\d{1,3})?$/),
  name: isShowName,
  sceneId: isSafeId,
  fadeMs: isWholeWithin(0, 60_000),
  fadeCurve: isOptional(isFadeCurve),
  delayMs: isWholeWithin(0, 60_000),
  followMs: isNullOr(isWholeWithin(1, maxCueDurationMs)),
  block: isFlag,
});

/** Its cues have a sentence of their own. */
const isCueList = isRecordOf<LightingCueList>({
  id: isSafeId,
  name: isShowName,
  tracking: isFlag,
  loop: isOptional(isFlag),
  cues: growingAs(isAnyList, isListOf(isCue)),
});

/** Its look has sentences of its own. */
const isPalette = isRecordOf<LightingPalette>({ id: isSafeId, name: isShowName, look: isAnything });

/** Its lights and its attribute have sentences of their own. */
const isEffect = isRecordOf<LightingEffect>({
  id: isSafeId,
  name: isShowName,
  fixtureIds: isAnyList,
  attribute: isAnything,
  waveform: isOneOf(effectWaveforms),
  bpm: isWithin(1, 240),
  low: isUnitNumber,
  high: isNumber,
  spread: isUnitNumber,
  reverse: isFlag,
});

const isAction = isRecordOf<LightingMidiBinding['action']>({ kind: isOneOf(midiActionKinds), target: isAnything });

const isBinding = isRecordOf<LightingMidiBinding>({
  id: isSafeId,
  deviceId: isTextUpTo(256),
  deviceName: isTextUpTo(256),
  channel: isWholeWithin(0, 16),
  type: isOneOf(['note', 'cc']),
  number: isWholeWithin(0, 127),
  action: isAction,
  min: isUnitNumber,
  max: isUnitNumber,
  debounceMs: isWholeWithin(0, 2000),
});

const isMarker = isRecordOf<MediaTimelineMarker>({
  id: isSafeId,
  time: isWithin(0, 86_400),
  sceneId: isSafeId,
  name: isShowName,
});

/** What each collection holds. */
export const isCollection = {
  cueLists: isListOf(isCueList),
  palettes: isListOf(isPalette),
  effects: isListOf(isEffect),
  midiBindings: isListOf(isBinding),
  timeline: isListOf(isMarker),
} satisfies Members<ShowCollections>;

const collectionKeys = ['cueLists', 'palettes', 'effects', 'midiBindings', 'timeline'] as const;
type CollectionKey = (typeof collectionKeys)[number];

type Ids = ReadonlySet<unknown>;

function* cueListFaults(list: Loose, scenes: Ids): Generator<string> {
  if (!isCueList(list) || list.cues.length > 512) return yield 'Invalid cue list';
  const [ids, numbers] = [new Set<string>(), new Set<string>()];
  for (const cue of list.cues) {
    if (isCue(cue) && !ids.has(cue.id) && !numbers.has(cue.number) && scenes.has(cue.sceneId)) {
      ids.add(cue.id);
      numbers.add(cue.number);
    } else yield 'Invalid cue or missing scene';
  }
}

function* effectFaults(effect: Loose, profiles: ReadonlyMap<unknown, FixtureProfile>): Generator<string> {
  const sound =
    isEffect(effect) &&
    effect.fixtureIds.length > 0 &&
    new Set(effect.fixtureIds).size === effect.fixtureIds.length &&
    isNumberInRange(effect.high, effect.low, 1);
  if (!sound) return yield 'Invalid effect';
  const { fixtureIds, waveform } = effect;
  for (const id of fixtureIds) {
    const profile = profiles.get(id);
    if (!profile || !profileHasAttribute(profile, effect.attribute)) {
      yield 'Effect references missing fixture or unsupported attribute';
    }
    if (profile && !profileCanPlay(profile, waveform)) {
      yield waveform === 'rainbow' ? 'Rainbow requires RGB emitters' : 'Position effect requires pan and tilt';
    }
  }
}

function* bindingFaults(binding: Loose, scenes: Ids, effects: Ids): Generator<string> {
  if (!isBinding(binding)) return yield 'Invalid MIDI mapping';
  const { kind, target } = binding.action;
  if ((kind === 'scene' && !scenes.has(target)) || (kind === 'effect' && !effects.has(target))) {
    yield 'MIDI mapping references a missing target';
  }
}

/** For a show whose profiles, fixtures and scenes are sound already. */
export function validateShowCollections(
  show: ShowPatch & Pick<LightingShow, 'scenes'> & { readonly [K in CollectionKey]?: unknown },
  lookCheck: (look: unknown) => readonly string[],
): string[] {
  const unreadable = collectionKeys.filter((key) => show[key] !== undefined && !isList(show[key], 256));
  if (unreadable.length > 0) return unreadable.map((key) => `Invalid ${key} collection`);

  const entriesOf = (list: unknown) => (isList(list) ? list : []);
  const idsOf = (list: unknown): Ids => new Set(entriesOf(list).map((entry) => asRecord(entry).id));
  const [scenes, effects, palettes] = [idsOf(show.scenes), idsOf(show.effects), idsOf(show.palettes)];
  const profiles = profilesByFixture(show);
  const faultsOf: Record<CollectionKey, (entry: Loose) => Iterable<string>> = {
    cueLists: (list) => cueListFaults(list, scenes),
    palettes: (palette) => [...(isPalette(palette) ? [] : ['Invalid palette name']), ...lookCheck(palette.look)],
    effects: (effect) => effectFaults(effect, profiles),
    midiBindings: (binding) => bindingFaults(binding, scenes, effects),
    timeline: (marker) =>
      isMarker(marker) && scenes.has(marker.sceneId) ? [] : ['Timeline cue references invalid time or missing scene'],
  };

  const messages = collectionKeys.flatMap((key) => {
    const seen = new Set<string>();
    return entriesOf(show[key]).flatMap((entry) =>
      isRecord(entry) && isSafeId(entry.id) && !seenBefore(seen, entry.id)
        ? [...faultsOf[key](entry)]
        : [`Invalid or duplicate ${key} ID`],
    );
  });
  for (const { paletteIds = [] } of show.scenes) {
    if (!isList(paletteIds, 64) || !paletteIds.every((id) => palettes.has(id))) {
      messages.push('Scene references a missing palette');
    }
  }
  return messages.slice(0, 100);
}
