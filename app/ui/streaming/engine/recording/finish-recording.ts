import { FINISH_RECORDING_PATH, RECORDING_HEADER, RECORDING_PART_PATH } from '../../../../shared/encoder-api.ts';
import { isSealed } from '../../../../shared/helper-door.ts';
import { refuseUnless } from '../../../../shared/refusal.ts';
import { until } from '../../../../shared/waiting.ts';
import { findHelper } from '../../../shell/engine/find-helper.ts';
import type { Recorded } from './stored-recording.ts';

/** After a start, the encoder comes a little later than the console. */
const PATIENCE = { restMs: 600, forMs: 8000 };

export type FinishRecording = (recorded: Recorded) => Promise<Blob>;

/** Has the encoder on this computer give a recording its length, an index and a sound that every player knows. */
export const finishRecording =
  (fetch: typeof globalThis.fetch): FinishRecording =>
  async (recorded) => {
    const door = await until(PATIENCE, () => findHelper(fetch, 'encoder'));
    refuseUnless(door !== undefined, 'Local encoder unavailable');
    const headers = {
      Authorization: `Bearer ${door.key}`,
      'Content-Type': recorded.type,
      [RECORDING_HEADER]: crypto.randomUUID(),
    };
    const post = async (path: string, body?: BodyInit) => {
      const response = await fetch(door.address + path, { method: 'POST', headers, ...(body && { body }) });
      refuseUnless(response.ok && isSealed(response, door.seal), 'The recording could not be finished');
      return response;
    };
    const parts = recorded.stream().getReader();
    for (let part = await parts.read(); !part.done; part = await parts.read())
      await post(RECORDING_PART_PATH, part.value);
    return (await post(FINISH_RECORDING_PATH)).blob();
  };
