import { useState } from 'react';
import { Button, Select } from '../../kit/index.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import { streamAudio } from '../engine/stream-audio.ts';
import { type StreamAudioSource, streamAudioSourceOf } from '../model/stream-audio.ts';
import { updateStreamingSettings } from '../operations/change-streaming.ts';

// What the Audio workspace shows of the stream's settings.

const rates = [44100, 48000, 88200, 96000] as const;
const buffers = [64, 128, 256, 512] as const;

const NEXT_START = 'A mixer that runs takes it at its next start';

export function AudioFormat() {
  const shell = useShell();
  const rate = useSelected(({ streaming }) => streaming.settings.audioSampleRate);
  const buffer = useSelected(({ streaming }) => streaming.settings.audioBufferSize);
  return (
    <>
      <Select
        label="Sample rate"
        title={NEXT_START}
        value={rate}
        onChange={({ target }) =>
          shell.run(updateStreamingSettings, { audioSampleRate: rates[target.selectedIndex] ?? rate })
        }
      >
        {rates.map((hertz) => (
          <option key={hertz} value={hertz}>
            {hertz / 1000} kHz
          </option>
        ))}
      </Select>
      <Select
        label="Buffer"
        title={NEXT_START}
        value={buffer}
        onChange={({ target }) =>
          shell.run(updateStreamingSettings, { audioBufferSize: buffers[target.selectedIndex] ?? buffer })
        }
      >
        {buffers.map((samples) => (
          <option key={samples}>{samples}</option>
        ))}
      </Select>
    </>
  );
}

export function DetectButton({ kind, children }: { readonly kind: StreamAudioSource; readonly children: string }) {
  const audio = useEngine(streamAudio);
  const starting = useSelected(({ streaming }) => streaming.starting);
  const [busy, setBusy] = useState(false);
  const detect = async () => {
    setBusy(true);
    await audio.redetectStreamAudioSource(kind).finally(() => setBusy(false));
  };
  return (
    <Button disabled={starting} busy={busy} onClick={detect}>
      {children}
    </Button>
  );
}

export const DetectMixerInputs = () => <DetectButton kind="master-bus">Detect</DetectButton>;

export function StreamSourceChoice({ label = 'Stream audio' }: { readonly label?: string }) {
  const audio = useEngine(streamAudio);
  const source = useSelected(({ streaming }) => streamAudioSourceOf(streaming.settings));
  const starting = useSelected(({ streaming }) => streaming.starting);
  return (
    <Select
      label={label}
      disabled={starting}
      value={source}
      onChange={({ target }) => audio.chooseStreamAudioSource(target.value)}
    >
      <option value="master-bus">Multitrack master bus</option>
      <option value="stereo-input">Stereo input</option>
    </Select>
  );
}
