import { clamp } from '../../../shared/clamp.ts';
import type { StripEffects } from '../../mixer/model/mixer-state.ts';
import { copyOf } from '../../mixer/operations/strip-effects.ts';
import type { Operation } from '../../shell/operation.ts';
import { applyBitrateToDestinations } from '../model/destination.ts';
import { type EncoderPresetId, encoderPresets } from '../model/encoder-presets.ts';
import type { StreamAudioSettings } from '../model/stream-audio.ts';
import { lowInternetEncoderProfile, type StreamingSettings } from '../model/streaming-settings.ts';
import type { StreamingState } from '../model/streaming-state.ts';

/** What the encoder, the recorder or the guest room found to be so. */
export const changeStreaming: Operation<[change: Partial<StreamingState>]> = (state, _, change) => ({
  state: { ...state, streaming: { ...state.streaming, ...change } },
});

export const updateStreamingSettings: Operation<[fields: Partial<StreamingSettings>]> = (state, moment, fields) =>
  changeStreaming(state, moment, { settings: { ...state.streaming.settings, ...fields } });

export const updateStreamAudio: Operation<[fields: Partial<StreamAudioSettings>]> = (state, moment, fields) =>
  changeStreaming(state, moment, { audio: { ...state.streaming.audio, ...fields } });

/** Only its effects: the stereo input has no strip. */
export const applyStereoPreset: Operation<[preset: StripEffects]> = (state, moment, preset) => {
  const { builtin, vst } = copyOf(preset, moment);
  return changeStreaming(state, moment, { stereoInserts: { effects: builtin, plugins: vst } });
};

/** Every destination follows. */
export const setVideoBitrate: Operation<[typed: number]> = (state, moment, typed) => {
  const videoBitrate = Math.round(clamp(typed || 0, 800, 30_000));
  return changeStreaming(state, moment, {
    settings: { ...state.streaming.settings, videoBitrate },
    destinations: applyBitrateToDestinations(state.streaming.destinations, { videoBitrate }),
  });
};

export const applyEncoderPreset: Operation<[id: EncoderPresetId]> = (state, moment, encoderPreset) => {
  const { label, ...preset } = encoderPresets[encoderPreset];
  const { settings, destinations } = state.streaming;
  const isLow = encoderPreset === 'low-internet';
  return changeStreaming(state, moment, {
    settings: { ...settings, ...preset, encoderPreset, ...(isLow && lowInternetEncoderProfile) },
    destinations: applyBitrateToDestinations(destinations, { ...preset, resolution: isLow ? '720p' : '1080p' }),
    ...(isLow && {
      status:
        'Compatibility profile applied: 720p, 2800 kbps, automatic local recording off. An already-running recording is kept until you stop it.',
    }),
  });
};
