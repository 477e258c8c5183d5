import type { Operation } from '../../shell/operation.ts';
import type { StreamingSettings } from '../model/streaming-settings.ts';
import type { StreamingState } from '../model/streaming-state.ts';

/** What the encoder, the recorder or the guest room found to be so. */
export const changeStreaming: Operation<[change: Partial<StreamingState>]> = (state, _, change) => ({
  state: { ...state, streaming: { ...state.streaming, ...change } },
});

export const updateStreamingSettings: Operation<[fields: Partial<StreamingSettings>]> = (state, moment, fields) =>
  changeStreaming(state, moment, { settings: { ...state.streaming.settings, ...fields } });
