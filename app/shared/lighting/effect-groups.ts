import { growingAs, isAnyList, isAnything, isListOf, isRecordOf, isTextLike } from '../check.ts';
import { asRecord } from '../record.ts';
import { Refusal, refuseUnless } from '../refusal.ts';
import type { FixtureAttribute } from './attributes.ts';
import { fixtureHasAttribute, profilesByFixture } from './fixtures.ts';
import { mergeLooks } from './looks.ts';
import { profileHasAttribute } from './profiles.ts';
import type { LightingLook, LightingShow, ShowPatch } from './show.ts';
import { isLabel, isList, isUnitNumber, seenBefore } from './values.ts';

/** Channels of several lights that one fader moves together. */
export type EffectGroup = {
  readonly id: string;
  readonly name: string;
  readonly targets: readonly { readonly fixtureId: string; readonly attribute: FixtureAttribute }[];
};

const isTarget = isRecordOf<EffectGroup['targets'][number]>({ fixtureId: isAnything, attribute: isAnything });

const isGroup = isRecordOf<EffectGroup>({
  id: isTextLike(/^[\w-]{1,128}$/),
  name: (name) => isLabel(name, 160),
  targets: growingAs(isAnyList, isListOf(isTarget)),
});
export const isEffectGroups = isListOf(isGroup);

/** The first fault, if there is one. */
export function validateEffectGroups(groups: unknown, show: ShowPatch): string[] {
  if (groups === undefined) return [];
  if (!isList(groups, 256)) return ['Invalid effect groups'];
  const profiles = profilesByFixture(show);
  const [ids, names] = [new Set<string>(), new Set<string>()];
  for (const group of groups) {
    const sound =
      isGroup(group) &&
      !seenBefore(ids, group.id) &&
      !seenBefore(names, group.name.trim().toLowerCase()) &&
      group.targets.length <= show.fixtures.length;
    if (!sound) return ['Invalid or duplicate effect group'];
    const mapped = new Set<unknown>();
    for (const { fixtureId, attribute } of group.targets.map(asRecord)) {
      const profile = profiles.get(fixtureId);
      if (!profile || seenBefore(mapped, fixtureId) || !profileHasAttribute(profile, attribute)) {
        return ['Effect group references a missing fixture or channel'];
      }
    }
  }
  return [];
}

export function normalizeEffectGroups(groups: readonly EffectGroup[]): EffectGroup[] {
  return groups.map(({ id, name, targets }) => ({
    id,
    name: name.trim(),
    targets: targets.map(({ fixtureId, attribute }) => ({ fixtureId, attribute })),
  }));
}

/** The show's groups, without the targets whose light or channel is gone. */
export function pruneEffectGroupTargets(show: LightingShow): EffectGroup[] {
  return (show.effectGroups ?? []).map((group) => ({
    ...group,
    targets: group.targets.filter(({ fixtureId, attribute }) => fixtureHasAttribute(show, fixtureId, attribute)),
  }));
}

export function applyEffectGroupValue(
  show: LightingShow,
  look: LightingLook,
  groupId: string,
  level: number,
): LightingLook {
  refuseUnless(isUnitNumber(level), 'Choose a channel value from 0 to 100%.');
  const group = show.effectGroups?.find(({ id }) => id === groupId);
  refuseUnless(group !== undefined && group.targets.length > 0, 'Choose an effect group with mapped lights.');
  const [fault] = validateEffectGroups([group], show);
  if (fault) throw new Refusal(fault);
  return mergeLooks(
    look,
    Object.fromEntries(group.targets.map(({ fixtureId, attribute }) => [fixtureId, { [attribute]: level }])),
  );
}
