import { FINISH_RECORDING_PATH } from '../../../../shared/encoder-api.ts';
import { isSealed } from '../../../../shared/helper-door.ts';
import { refuseUnless } from '../../../../shared/refusal.ts';
import { until } from '../../../../shared/waiting.ts';
import { findHelper } from '../../../shell/engine/find-helper.ts';

/** After a start, the encoder comes a little later than the console. */
const PATIENCE = { restMs: 600, forMs: 8000 };

export type FinishRecording = (recorded: Blob) => Promise<Blob>;

/** Has the encoder on this computer give a recording its length, an index and a sound that every player knows. */
export const finishRecording =
  (fetch: typeof globalThis.fetch): FinishRecording =>
  async (recorded) => {
    const door = await until(PATIENCE, () => findHelper(fetch, 'encoder'));
    refuseUnless(door !== undefined, 'Local encoder unavailable');
    const response = await fetch(door.address + FINISH_RECORDING_PATH, {
      method: 'POST',
      body: recorded,
      headers: { Authorization: `Bearer ${door.key}`, 'Content-Type': recorded.type },
    });
    refuseUnless(response.ok && isSealed(response, door.seal), 'The recording could not be finished');
    return response.blob();
  };
