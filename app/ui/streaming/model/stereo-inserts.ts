import { isRecord } from '../../../shared/record.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import { type Vst3Insert, validateVst3Chains } from '../../../shared/vst3-chains.ts';
import { type BuiltinInsert, validateBuiltinChains } from '../../effects/model/builtin-insert.ts';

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

export function isStereoInserts(stored: unknown): stored is StreamStereoInsertsSnapshot {
  try {
    validateStreamStereoInserts(stored);
    return true;
  } catch {
    return false;
  }
}
