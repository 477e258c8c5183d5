import {
  type Check,
  isFlag,
  isNullOr,
  isNumber,
  isOneOf,
  isRecordOf,
  isText,
  isTextUpTo,
  isWholeWithin,
  isWithin,
} from '../../../../shared/check.ts';
import { type FixtureAttribute, isFixtureAttribute } from '../../../../shared/lighting/attributes.ts';
import { type EffectWaveform, effectWaveforms } from '../../../../shared/lighting/collections.ts';
import { firstListOfGo } from '../../../../shared/lighting/places.ts';
import type { LightingShow } from '../../../../shared/lighting/show.ts';
import { DAY } from '../../../../shared/lighting/timecode.ts';
import { asRecord } from '../../../../shared/record.ts';
import { refuseUnless } from '../../../../shared/refusal.ts';
import { lightsOf } from '../programmer.ts';
import { LONGEST_NAME } from '../show-edits.ts';
import type { LtcRange } from '../timecode/ltc-wav.ts';
import { availableWaveforms, commonAttributes } from './effect-edits.ts';
import { actionChoices } from './midi-mappings.ts';

/** What is chosen and typed around playback, as snapshots and projects hold it. GO's list also outlasts the page. */
export type LightingPlaybackControlsSection = {
  /** The list that GO and Back play. */
  readonly listId: string;
  readonly newName: string;
  /** Of the next cue. */
  readonly sceneId: string;
  readonly effectName: string;
  readonly effectAttr: FixtureAttribute;
  readonly waveform: EffectWaveform;
  readonly bpm: number;
  readonly paletteName: string;
  /** The one MIDI input that is heard; empty for all. */
  readonly device: string;
  readonly requestSysex: boolean;
  readonly mtcPreview: boolean;
  readonly mtcOffset: number;
  readonly ltcRate: number;
  readonly ltcRange: LtcRange | null;
  readonly ltcPreview: boolean;
  readonly ltcOffset: number;
  // For the next MIDI mapping.
  readonly actionValue: string;
  readonly channel: number;
  readonly messageType: 'cc' | 'note';
  readonly number: number;
  /** The markers follow the composition. */
  readonly timelineOn: boolean;
  readonly timelineScene: string;
  readonly timelineTime: number;
};

type Forms = LightingPlaybackControlsSection;

const isName = isTextUpTo(LONGEST_NAME);
const isOffset = isWithin(-DAY, DAY);

const fields: { readonly [Field in keyof Forms]: readonly [start: Forms[Field], fits: Check<Forms[Field]>] } = {
  listId: ['', isText],
  newName: ['Cue list', isName],
  sceneId: ['', isText],
  effectName: ['Dimmer wave', isName],
  effectAttr: ['intensity', isFixtureAttribute],
  waveform: ['sine', isOneOf(effectWaveforms)],
  bpm: [60, isWithin(1, 240)],
  paletteName: ['Color palette', isName],
  device: ['', isTextUpTo(256)],
  requestSysex: [false, isFlag],
  mtcPreview: [false, isFlag],
  mtcOffset: [0, isOffset],
  ltcRate: [1, isWholeWithin(0, 3)],
  ltcRange: [null, isNullOr(isRecordOf<LtcRange>({ first: isNumber, last: isNumber }))],
  ltcPreview: [false, isFlag],
  ltcOffset: [0, isOffset],
  actionValue: ['master', isText],
  channel: [1, isWholeWithin(0, 16)],
  messageType: ['cc', isOneOf(['cc', 'note'])],
  number: [1, isWholeWithin(0, 127)],
  timelineOn: [false, isFlag],
  timelineScene: ['', isText],
  timelineTime: [0, isWithin(0, DAY)],
};

/** Never fails: a field that its control couldn't hold takes its starting value. */
export function readPlaybackForms(section: unknown): Forms {
  const given = asRecord(section);
  const entries = Object.entries(fields).map(([name, [start, fits]]) => [
    name,
    fits(given[name]) ? given[name] : start,
  ]);
  return Object.fromEntries(entries);
}

export function validatePlaybackForms(section: unknown): void {
  const { listId, sceneId, bpm, timelineTime } = asRecord(section);
  refuseUnless(
    isText(listId) && isText(sceneId) && isNumber(bpm) && isNumber(timelineTime),
    'Invalid lighting playback controls',
  );
}

/** The forms keep what was typed; whatever belonged to the old show is gone. */
export const newProjectPlayback = (section: Forms): Forms => ({
  ...section,
  listId: '',
  sceneId: '',
  timelineScene: '',
  timelineOn: false,
  timelineTime: 0,
});

/** What is followed. All else is typed or chosen for the next entry of a list. */
export const momentOf = ({ timelineOn, mtcPreview, mtcOffset, ltcRate, ltcRange, ltcPreview, ltcOffset }: Forms) => ({
  ...{ timelineOn, mtcPreview, mtcOffset },
  ...{ ltcRate, ltcRange, ltcPreview, ltcOffset },
});

/** Each choice is one that the show, and the selected lights, still offer. */
export function fittedForms(forms: Forms, show: LightingShow, selected: readonly string[]): Forms {
  const among = <T>(offered: readonly T[], chosen: T, otherwise: T): T =>
    offered.includes(chosen) ? chosen : (offered[0] ?? otherwise);
  const sceneIds = show.scenes.map(({ id }) => id);
  const listIds = show.cueLists.map(({ id }) => id);
  const actions = actionChoices(show).map(({ value }) => value);
  const attributes = commonAttributes(lightsOf(show, selected));
  return {
    ...forms,
    listId: listIds.includes(forms.listId) ? forms.listId : firstListOfGo(show),
    sceneId: among(sceneIds, forms.sceneId, ''),
    timelineScene: among(sceneIds, forms.timelineScene, ''),
    effectAttr: among(attributes, forms.effectAttr, forms.effectAttr),
    waveform: among(availableWaveforms(attributes), forms.waveform, 'sine'),
    actionValue: among(actions, forms.actionValue, 'master'),
  };
}
