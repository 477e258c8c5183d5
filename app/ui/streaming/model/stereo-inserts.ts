import { isListOf, isRecordOf, passes } from '../../../shared/check.ts';
import { isRecord } from '../../../shared/record.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import { isVst3Insert, type Vst3Insert, validateVst3Chains } from '../../../shared/vst3-chains.ts';
import { type BuiltinInsert, isInsertFrame, validateBuiltinChains } from '../../effects/model/builtin-insert.ts';

/** The strip under which the racks know the stream's stereo input. */
export const streamStereoRackId = 'streaming-stereo-input';

export type StreamStereoInsertsSnapshot = {
  readonly effects: readonly BuiltinInsert[];
  readonly plugins: readonly Vst3Insert[];
};

export const noStereoInserts: StreamStereoInsertsSnapshot = { effects: [], plugins: [] };

export function validateStreamStereoInserts(snapshot: unknown): asserts snapshot is StreamStereoInsertsSnapshot {
  refuseUnless(isRecord(snapshot), 'Invalid streaming stereo inserts');
  validateBuiltinChains({ [streamStereoRackId]: snapshot.effects });
  validateVst3Chains({ [streamStereoRackId]: snapshot.plugins });
}

export const isStereoInserts = passes<StreamStereoInsertsSnapshot>(
  validateStreamStereoInserts,
  isRecordOf<StreamStereoInsertsSnapshot>({ effects: isListOf(isInsertFrame), plugins: isListOf(isVst3Insert) }),
);
