import {
  growingAs,
  isFlag,
  isListOf,
  isOneOf,
  isOptional,
  isRecordOf,
  isRecordWithEach,
  isText,
  isTextUpTo,
  isWholeWithin,
  isWithin,
} from '../../../shared/check.ts';
import { asRecord, isRecord } from '../../../shared/record.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import { type Renewal, renewed } from '../../../shared/renewal.ts';
import { isTakeTempo, isTakeTrackId, MOST_TAKE_TRACKS } from '../../../shared/take-manifest.ts';
import type { TimeRange } from '../../song/model/time.ts';
import type { TrackEdit, TrackEdits } from './loop-passes.ts';
import { ALL_TRACKS, LONGEST_TAKE_NAME, type RecorderForm, ZOOM } from './recorder-form.ts';

export const MOST_REMOVED = 10_000;

export type MultitrackSettingsSection = Pick<RecorderForm, 'selected' | 'name' | 'tap'>;

/** The sound stays in the take's folder. `manifestPath` is empty while no take is open. */
type TakeView = Pick<RecorderForm, 'zoom' | 'follow' | 'playbackSource'> & {
  readonly manifestPath: string;
  readonly position: number;
};

type TakeSelection = Pick<RecorderForm, 'loop' | 'loopStart' | 'loopEnd' | 'tempo' | 'removed'> & {
  readonly edits: TrackEdits;
  readonly range: TimeRange;
  readonly playbackLoop: boolean;
};

/** The selection is there as a whole, or not at all. */
export type RecordingProjectSection = TakeView & (TakeSelection | { readonly loop?: undefined });

export const newProjectSettings = (): MultitrackSettingsSection => ({
  selected: [],
  name: 'Untitled take',
  tap: 'raw',
});

export const newProjectRecording = (): RecordingProjectSection => ({
  manifestPath: '',
  position: 0,
  zoom: 40,
  follow: true,
  playbackSource: ALL_TRACKS,
});

const isFromZero = isWithin(0, Number.MAX_VALUE);

const isSettings = isRecordOf<MultitrackSettingsSection>({
  selected: isListOf(isTakeTrackId),
  name: isTextUpTo(LONGEST_TAKE_NAME),
  tap: isOneOf(['raw', 'processed']),
});

const isTakeView = isRecordOf<TakeView>({
  manifestPath: isTextUpTo(4096),
  position: isFromZero,
  zoom: isWithin(ZOOM.min, ZOOM.max),
  follow: isFlag,
  playbackSource: isText,
});

const isEdit = isRecordOf<TrackEdit>({
  muted: isOptional(isFlag),
  take: isOptional(isWholeWithin(0, Number.MAX_SAFE_INTEGER)),
});

const isEdits = growingAs(
  (value): value is TrackEdits =>
    isRecord(value) &&
    Object.keys(value).length <= MOST_TAKE_TRACKS &&
    Object.entries(value).every(([id, edit]) => id.length <= 120 && isRecord(edit) && isEdit(edit)),
  isRecordWithEach(isEdit),
);

const isTakeSelection = isRecordOf<TakeSelection>({
  loop: isFlag,
  loopStart: isFromZero,
  loopEnd: isFromZero,
  tempo: isTakeTempo,
  removed: isListOf(isTextUpTo(200)),
  edits: isEdits,
  range: isRecordOf<TimeRange>({ start: isFromZero, end: isFromZero }),
  playbackLoop: isFlag,
});

export const settingsRenewal = isSettings.renew;

export const recordingRenewal: Renewal = (old) => renewed(isTakeSelection, renewed(isTakeView, old));

export function validateMultitrackSettings(section: unknown): void {
  refuseUnless(isSettings(section) && section.selected.length <= MOST_TAKE_TRACKS, 'Invalid recorder settings');
}

export function validateRecordingProject(section: unknown): void {
  refuseUnless(isTakeView(section), 'Invalid saved recording session');
  if (asRecord(section).loop === undefined) return;
  refuseUnless(
    isTakeSelection(section) &&
      section.loopEnd > section.loopStart &&
      section.range.end >= section.range.start &&
      section.removed.length <= MOST_REMOVED,
    'Invalid saved take selection',
  );
}
