import { isOneOf } from '../check.ts';
import { asRecord, isRecord, type Loose } from '../record.ts';
import { effectWaveforms, midiActionKinds, profileCanPlay } from './collections.ts';
import { maxCueDurationMs } from './durations.ts';
import { isFadeCurve } from './fade.ts';
import { profilesByFixture } from './fixtures.ts';
import { type FixtureProfile, profileHasAttribute } from './profiles.ts';
import type { LightingShow, ShowPatch } from './show.ts';
import {
  isIntegerInRange,
  isList,
  isNumberInRange,
  isSafeId,
  isShowName,
  isTextWithin,
  isUnitNumber,
  seenBefore,
} from './values.ts';

const collectionKeys = ['cueLists', 'palettes', 'effects', 'midiBindings', 'timeline'] as const;
type CollectionKey = (typeof collectionKeys)[number];

type Ids = ReadonlySet<unknown>;

function* cueListFaults({ name, tracking, loop = false, cues }: Loose, scenes: Ids): Generator<string> {
  if (!isShowName(name) || typeof tracking !== 'boolean' || typeof loop !== 'boolean' || !isList(cues, 512)) {
    return yield 'Invalid cue list';
  }
  const [ids, numbers] = [new Set<unknown>(), new Set<unknown>()];
  for (const cue of cues.map(asRecord)) {
    const sound =
      isSafeId(cue.id) &&
      !ids.has(cue.id) &&
      typeof cue.number === 'string' &&
      /^\d{1,5}(\.\d{1,3})?$/.test(cue.number) &&
      !numbers.has(cue.number) &&
      isShowName(cue.name) &&
      scenes.has(cue.sceneId) &&
      isIntegerInRange(cue.fadeMs, 0, 60_000) &&
      isIntegerInRange(cue.delayMs, 0, 60_000) &&
      (cue.fadeCurve === undefined || isFadeCurve(cue.fadeCurve)) &&
      (cue.followMs === null || isIntegerInRange(cue.followMs, 1, maxCueDurationMs)) &&
      typeof cue.block === 'boolean';
    if (sound) {
      ids.add(cue.id);
      numbers.add(cue.number);
    } else yield 'Invalid cue or missing scene';
  }
}

function* effectFaults(effect: Loose, profiles: ReadonlyMap<unknown, FixtureProfile>): Generator<string> {
  const { fixtureIds, waveform, low, high } = effect;
  const sound =
    isShowName(effect.name) &&
    isList(fixtureIds) &&
    fixtureIds.length > 0 &&
    new Set(fixtureIds).size === fixtureIds.length &&
    isOneOf(effectWaveforms)(waveform) &&
    isNumberInRange(effect.bpm, 1, 240) &&
    isUnitNumber(low) &&
    isNumberInRange(high, low, 1) &&
    isUnitNumber(effect.spread) &&
    typeof effect.reverse === 'boolean';
  if (!sound) return yield 'Invalid effect';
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
  const { kind, target } = asRecord(binding.action);
  const sound =
    isTextWithin(binding.deviceId, 256) &&
    isTextWithin(binding.deviceName, 256) &&
    isIntegerInRange(binding.channel, 0, 16) &&
    (binding.type === 'note' || binding.type === 'cc') &&
    isIntegerInRange(binding.number, 0, 127) &&
    isUnitNumber(binding.min) &&
    isUnitNumber(binding.max) &&
    isIntegerInRange(binding.debounceMs, 0, 2000) &&
    isOneOf(midiActionKinds)(kind);
  if (!sound) yield 'Invalid MIDI mapping';
  else if ((kind === 'scene' && !scenes.has(target)) || (kind === 'effect' && !effects.has(target))) {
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
    palettes: ({ name, look }) => [...(isShowName(name) ? [] : ['Invalid palette name']), ...lookCheck(look)],
    effects: (effect) => effectFaults(effect, profiles),
    midiBindings: (binding) => bindingFaults(binding, scenes, effects),
    timeline: ({ name, time, sceneId }) =>
      isShowName(name) && isNumberInRange(time, 0, 86_400) && scenes.has(sceneId)
        ? []
        : ['Timeline cue references invalid time or missing scene'],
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
