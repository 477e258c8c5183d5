/*
 * Offers stream audio settings as small controls that other panels can place: sample rate and
 * buffer, a detect button, and the choice between master bus and stereo input. The format choices
 * are written straight to the settings by an operation, while detection and the choice of source
 * go through the stream audio engine. What is shown is read back from the shared state, and detect
 * and source are locked while the stream is starting.
 */
import { useState } from 'react';
import { Button, Choice } from '../../kit/index.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import { streamAudio } from '../engine/stream-audio.ts';
import { settingChoices } from '../model/setting-choices.ts';
import { type StreamAudioSource, streamAudioSourceOf } from '../model/stream-audio.ts';
import { updateStreamingSettings } from '../operations/change-streaming.ts';

// What the Audio workspace shows of the stream's settings.

const buffers = [64, 128, 256, 512] as const;

const NEXT_START = 'A mixer that runs takes it at its next start';

/**
 * Each choice sends only its own field, so changing the rate leaves the buffer as it was.
 */
export function AudioFormat() {
  const shell = useShell();
  const rate = useSelected(({ streaming }) => streaming.settings.audioSampleRate);
  const buffer = useSelected(({ streaming }) => streaming.settings.audioBufferSize);
  return (
    <>
      <Choice
        label="Sample rate"
        title={NEXT_START}
        of={settingChoices.audioSampleRate}
        value={rate}
        onValue={(audioSampleRate) => shell.run(updateStreamingSettings, { audioSampleRate })}
      />
      <Choice
        label="Buffer"
        title={NEXT_START}
        of={buffers}
        value={buffer}
        onValue={(audioBufferSize) => shell.run(updateStreamingSettings, { audioBufferSize })}
      />
    </>
  );
}

/**
 * The kind says which source to detect, whether or not it is the one chosen for the stream.
 */
export function DetectButton({ kind, children }: { readonly kind: StreamAudioSource; readonly children: string }) {
  const audio = useEngine(streamAudio);
  const starting = useSelected(({ streaming }) => streaming.starting);
  const [busy, setBusy] = useState(false);
  const detect = async () => {
    setBusy(true);
    // The flag is cleared in finally, so the button is freed after a failed detection too; the
    // failure itself still rejects.
    await audio.redetectStreamAudioSource(kind).finally(() => setBusy(false));
  };
  return (
    <Button disabled={starting} busy={busy} onClick={detect}>
      {children}
    </Button>
  );
}

/**
 * Bound to the master bus, so it detects the multitrack inputs even while the stream uses the
 * stereo input.
 */
export const DetectMixerInputs = () => <DetectButton kind="master-bus">Detect</DetectButton>;

export function StreamSourceChoice({ label = 'Stream audio' }: { readonly label?: string }) {
  const audio = useEngine(streamAudio);
  // The source is derived from the settings by streamAudioSourceOf, the same function the other
  // sound panels use, so they agree on it.
  const source = useSelected(({ streaming }) => streamAudioSourceOf(streaming.settings));
  const starting = useSelected(({ streaming }) => streaming.starting);
  return (
    <Choice
      label={label}
      disabled={starting}
      of={{ 'master-bus': 'Multitrack master bus', 'stereo-input': 'Stereo input' }}
      value={source}
      onValue={(chosen) => audio.chooseStreamAudioSource(chosen)}
    />
  );
}
