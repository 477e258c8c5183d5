import { Select } from '../../kit/index.ts';
import { mixerEngine } from '../../mixer/engine/mixer.ts';
import { trackInputPatch } from '../../mixer/engine/song-mixer.ts';
import { sourceWidth } from '../../mixer/model/devices.ts';
import { InputSelects } from '../../mixer/views/input-selects.tsx';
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
  const { name, inputSource } = channel;
  const count = Math.max(1, sourceWidth(channel, devices, primaryInputs));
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
      <InputSelects
        channel={channel}
        count={count}
        widthName={`Recording input width ${name}`}
        inputName={`Recording input channel ${name}`}
        disabled={disabled}
        onChange={(fields) => change(fields.mode ? fields : { ...fields, armed: true })}
      />
    </div>
  );
}
