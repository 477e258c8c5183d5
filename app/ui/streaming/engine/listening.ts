import { refuseUnless } from '../../../shared/refusal.ts';
import { audioDevices } from '../../mixer/engine/audio-devices.ts';
import { mixerEngine } from '../../mixer/engine/mixer.ts';
import type { ProgramFeed } from '../../mixer/engine/monitor-feeds.ts';
import { StreamMonitor, type StreamMonitorSource } from '../../mixer/engine/stream-monitor.ts';
import type { EngineMaker, Engines } from '../../shell/engines.ts';
import { streamAudioSourceOf } from '../model/stream-audio.ts';
import { streamAudio } from './stream-audio.ts';

/** The stream's sound, for the mixer's monitor. */
export const programFeed = (engines: Engines): ProgramFeed => ({
  current() {
    const audio = engines.get(streamAudio);
    // Without a source there is nothing to listen to, whatever was there before a Stop.
    if (!audio.sound || !audio.isFed) return undefined;
    const { context, gain } = audio.ensureStreamAudioProcessor();
    return { stream: audio.sound, context, level: gain };
  },
  ensure: () => engines.get(streamAudio).ensureStreamAudio(),
});

/** The headphones of the Streaming workspace. */
export const streamMonitor: EngineMaker<StreamMonitor> = (shell, _, engines) => {
  const [audio, mixer] = [engines.get(streamAudio), engines.get(mixerEngine)];

  function current(source: StreamMonitorSource): MediaStream | undefined {
    if (source === 'program') return audio.sound;
    const isStereo = streamAudioSourceOf(shell.state.streaming.settings) === 'stereo-input';
    return isStereo ? mixer.stereoStream : mixer.graph?.masterStream;
  }
  async function prepare(source: StreamMonitorSource): Promise<MediaStream> {
    await audio.ensureStreamAudio();
    const stream = current(source);
    refuseUnless(stream !== undefined, 'Connect an audio input first');
    return stream;
  }
  const watch = (listener: () => void) => shell.watch(() => current('input'), listener);
  return new StreamMonitor({ current, prepare, watch }, engines.get(audioDevices));
};
