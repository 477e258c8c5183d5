import { Select } from '../../kit/index.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import { changeChannelInput } from '../engine/channel-inputs.ts';
import { mixerEngine } from '../engine/mixer.ts';
import type { AudioChannel, ChannelInput } from '../model/channel.ts';
import { deviceOfSource, guestOfSource, sourceWidth } from '../model/devices.ts';
import { InputSelects } from './input-selects.tsx';

type Props = { readonly channel: AudioChannel };

/** How many inputs its source has, and the first of those that it takes. */
function useSockets(channel: AudioChannel) {
  const count = useSelected(({ mixer }) => sourceWidth(channel, mixer.inputDevices, mixer.hardwareInputs));
  const { inputIndex, mode } = channel;
  return { count, first: mode === 'stereo' && inputIndex === count - 1 ? Math.max(0, count - 2) : inputIndex };
}

/** Which source a channel listens to, and which of its inputs. */
export function StripInput({ channel }: Props) {
  const { id, name, inputSource, mode } = channel;
  const shell = useShell();
  const mixer = useEngine(mixerEngine);
  const devices = useSelected(({ mixer }) => mixer.inputDevices);
  const guests = useSelected(({ streaming }) => streaming.guests);
  const { count, first } = useSockets(channel);
  const change = (fields: Partial<ChannelInput>) => void changeChannelInput(shell, mixer, id, fields);
  const [deviceId, guestId] = [deviceOfSource(inputSource), guestOfSource(inputSource)];
  return (
    <>
      <Select
        aria-label={`${name} input source`}
        value={inputSource}
        onChange={({ target }) => change({ inputSource: target.value, inputIndex: 0 })}
      >
        <option value="primary">Main input device</option>
        <option value="none">No input</option>
        {deviceId !== undefined && !devices.some((one) => one.deviceId === deviceId) && (
          <option value={inputSource}>Device unavailable</option>
        )}
        {devices.map((device) => (
          <option key={device.deviceId} value={`device:${device.deviceId}`}>
            {device.label}
          </option>
        ))}
        {guests.map((guest) => (
          <option key={guest.id} value={`guest:${guest.id}`}>
            Guest: {guest.name} / {guest.live ? 'on air' : 'backstage'}
          </option>
        ))}
        {guestId !== undefined && !guests.some((one) => one.id === guestId) && (
          <option value={inputSource}>Guest disconnected</option>
        )}
      </Select>
      <InputSelects
        channel={{ mode, inputSource, inputIndex: first }}
        count={count}
        widthName={`${name} source mode`}
        inputName={`${name} input patch`}
        onChange={change}
      />
    </>
  );
}

export function InputReadout({ channel }: Props) {
  const { count, first } = useSockets(channel);
  if (channel.inputSource === 'none') return null;
  const isPair = channel.mode === 'stereo' && first + 1 < count;
  return <span>{isPair ? `In ${first + 1}-${first + 2}` : `In ${first + 1}`}</span>;
}
