import { Choice } from '../../kit/index.ts';
import { mixerEngine } from '../../mixer/engine/mixer.ts';
import { trackInputPatch } from '../../mixer/engine/song-mixer.ts';
import { guestOfSource, sourceWidth } from '../../mixer/model/devices.ts';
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
  return (
    // biome-ignore lint/a11y: it only keeps the lists' clicks from the row around it
    <div style={{ display: 'contents' }} onClick={(click) => click.stopPropagation()}>
      <Choice
        aria-label={`Recording input source ${name}`}
        disabled={disabled}
        of={[
          ['none', 'No live input'],
          ['primary', 'Main input device'],
          ...devices
            .filter(({ deviceId }) => !deviceId.startsWith('native:') || inputSource === `device:${deviceId}`)
            .map(({ deviceId, label }) => [`device:${deviceId}`, label] as const),
          ...guests.map((guest) => [`guest:${guest.id}`, `Guest: ${guest.name}`] as const),
        ]}
        value={inputSource}
        missing={guestOfSource(inputSource) === undefined ? 'Device unavailable' : 'Guest disconnected'}
        onValue={(chosen) => change({ inputSource: chosen, inputIndex: 0, armed: true })}
      />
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
