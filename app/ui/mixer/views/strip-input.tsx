/*
 * Lets a channel choose its input and shows what it then listens to. Both components take the
 * number of sockets and the first one in use from `useSockets`, so the selects and the readout
 * agree. Choices go through `changeChannelInput`, while the readout follows the standings that the
 * mixer engine reports.
 */
import { Choice } from '../../kit/index.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { changeChannelInput } from '../engine/channel-inputs.ts';
import { mixerEngine } from '../engine/mixer.ts';
import type { AudioChannel, ChannelInput } from '../model/channel.ts';
import { firstSocket, guestOfSource, socketName, sourceWidth } from '../model/devices.ts';
import { InputSelects } from './input-selects.tsx';

type Props = { readonly channel: AudioChannel };

/** How many inputs its source has, and the first of those that it takes. */
function useSockets(channel: AudioChannel) {
  // The width depends on the channel's source and on the devices known at present, so it can
  // change without an edit of the channel. `first` is worked out from it and is what the selects
  // show, instead of the stored index.
  const count = useSelected(({ mixer }) => sourceWidth(channel, mixer.inputDevices, mixer.hardwareInputs));
  return { count, first: firstSocket(channel, count) };
}

/** Which source a channel listens to, and which of its inputs. */
export function StripInput({ channel }: Props) {
  const { id, name, inputSource, mode } = channel;
  const shell = useShell();
  const mixer = useEngine(mixerEngine);
  const devices = useSelected(({ mixer }) => mixer.inputDevices);
  const guests = useSelected(({ streaming }) => streaming.guests);
  const isRecorded = useSelected(({ mixer }) => mixer.take.recordedIds.includes(id));
  const { count, first } = useSockets(channel);
  // Takes only the fields that change. A new source comes with `inputIndex: 0`, because the old
  // index counted the sockets of the former source.
  const change = (fields: Partial<ChannelInput>) => void changeChannelInput(shell, mixer, id, fields);
  return (
    <>
      <Choice
        aria-label={`${name} input source`}
        of={[
          ['primary', 'Main input device'],
          ['none', 'No input'],
          ...devices.map((device) => [`device:${device.deviceId}`, device.label] as const),
          ...guests.map(
            (guest) => [`guest:${guest.id}`, `Guest: ${guest.name} / ${guest.live ? 'on air' : 'backstage'}`] as const,
          ),
        ]}
        value={inputSource}
        missing={guestOfSource(inputSource) === undefined ? 'Device unavailable' : 'Guest disconnected'}
        onValue={(chosen) => change({ inputSource: chosen, inputIndex: 0 })}
      />
      <InputSelects
        channel={{ mode, inputSource, inputIndex: first }}
        count={count}
        widthName={`${name} source mode`}
        inputName={`${name} input patch`}
        isRecorded={isRecorded}
        onChange={change}
      />
    </>
  );
}

/**
 * The keys are the standings that give no sound; the readout uses the standing itself to look up
 * its word and its tooltip.
 */
const standingWords = {
  missing: ['Missing', 'It has no sound: its input isn’t there. It opens when it comes.'],
  closed: ['Closed', 'You have stopped the inputs. “Reconnect Input” opens them.'],
} as const;

/** Which input it has, or why that gives no sound. */
export function InputReadout({ channel }: Props) {
  const { count } = useSockets(channel);
  const { standings } = useEngine(mixerEngine).inputs;
  // Narrowed to this channel's own standing out of the map for all channels.
  const standing = useSignal({ subscribe: standings.subscribe, get: () => standings.get().channels[channel.id] });
  // This return must stay below the hooks, since React needs the same hooks in the same order at
  // each drawing.
  if (channel.inputSource === 'none') return null;
  // Any other standing, also a channel that has none yet, falls through to the socket's name.
  if (standing === 'missing' || standing === 'closed') {
    const [word, title] = standingWords[standing];
    return (
      <span data-standing={standing} title={title}>
        {word}
      </span>
    );
  }
  return <span>{socketName(channel, count)}</span>;
}
