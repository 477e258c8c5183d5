import { clamp } from '../../../shared/clamp.ts';
import { Select } from '../../kit/index.ts';
import { mixerEngine } from '../../mixer/engine/mixer.ts';
import { trackInputPatch } from '../../mixer/engine/song-bridge.ts';
import { widthOf } from '../../mixer/model/channel.ts';
import { sourceWidth } from '../../mixer/model/devices.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';

/** A track's source, width and input: three lists, laid out by whoever shows them. Nothing for a bus or the master. */
export function RecordingInputPatch({ channelId }: { readonly channelId: string }) {
  const shell = useShell();
  useSelected(({ mixer }) => mixer);
  useSelected(({ streaming }) => streaming.guests);
  const patch = trackInputPatch(shell, useEngine(mixerEngine), channelId);
  if (!patch) return null;
  const { channel, devices, guests, primaryInputs, disabled, change } = patch;
  const { name, inputSource, inputIndex, mode } = channel;
  const count = Math.max(1, sourceWidth(channel, devices, primaryInputs));
  const stereo = mode === 'stereo';
  const sources = new Map([
    ['none', 'No live input'],
    ['primary', 'Main input device'],
    ...devices
      .filter(({ deviceId }) => !deviceId.startsWith('native:') || inputSource === `device:${deviceId}`)
      .map(({ deviceId, label }) => [`device:${deviceId}`, label] as const),
    ...guests.map((guest) => [`guest:${guest.id}`, `Guest: ${guest.name}`] as const),
  ]);
  if (!sources.has(inputSource)) {
    sources.set(inputSource, inputSource.startsWith('guest:') ? 'Guest disconnected' : 'Device unavailable');
  }

  const changeMode = (wanted: typeof mode) =>
    change({ mode: wanted, inputIndex: clamp(inputIndex, 0, Math.max(0, count - widthOf({ mode: wanted }))) });
  return (
    // biome-ignore lint/a11y: it only keeps the lists' clicks from the row around it
    <div style={{ display: 'contents' }} onClick={(click) => click.stopPropagation()}>
      <Select
        aria-label={`Recording input source ${name}`}
        disabled={disabled}
        value={inputSource}
        onChange={({ target }) => change({ inputSource: target.value, inputIndex: 0, armed: true })}
      >
        {[...sources].map(([source, label]) => (
          <option key={source} value={source}>
            {label}
          </option>
        ))}
      </Select>
      <Select
        aria-label={`Recording input width ${name}`}
        disabled={disabled}
        value={mode}
        onChange={({ target }) => changeMode(target.value === 'stereo' ? 'stereo' : 'mono')}
      >
        <option value="mono">Mono</option>
        <option value="stereo">Stereo</option>
      </Select>
      <Select
        aria-label={`Recording input channel ${name}`}
        disabled={disabled || inputSource === 'none'}
        value={inputIndex}
        onChange={({ target }) => change({ inputIndex: Number(target.value), armed: true })}
      >
        {Array.from({ length: count }, (_, index) => index).map((index) => (
          <option key={index} value={index} disabled={stereo && index >= count - 1}>
            {stereo ? `Inputs ${index + 1}–${index + 2}` : `Input ${index + 1}`}
          </option>
        ))}
        {/* It is silent, and must not look as if it had the first input. */}
        {inputIndex >= count && (
          <option value={inputIndex} disabled>
            No input {inputIndex + 1}
          </option>
        )}
      </Select>
    </div>
  );
}
