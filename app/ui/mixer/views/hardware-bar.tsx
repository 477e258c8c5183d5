/*
 * Lets the user choose the main input device, set the socket counts, start, stop and check the
 * engine, and see what arrives at each input. Choices and counts are kept in the shell's mixer
 * state, while starting, stopping and levels go through the engine objects. Choosing a device
 * starts the mixer with it at once, except for ASIO, which waits for Reconnect Input. The meters
 * also patch: a press connects that input to the selected channel. The readout at the end sums up
 * the engine or shows its warning.
 */
import { Button, Choice, Meter, Notice, NumberField, Row } from '../../kit/index.ts';
import { Slot } from '../../shell/views/slot.tsx';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { useStatus } from '../../shell/views/use-status.ts';
import type { State } from '../../state.ts';
import { audioDevices } from '../engine/audio-devices.ts';
import { changeChannelInput } from '../engine/channel-inputs.ts';
import { mixerEngine } from '../engine/mixer.ts';
import { probeAudioHardware } from '../engine/probe-hardware.ts';
import { isSongOrTakeBusy } from '../engine/song-mixer.ts';
import { songStudio } from '../engine/song-studio.ts';
import { warning } from '../model/device-news.ts';
import { counted, isAsio } from '../model/devices.ts';
import { QUIETEST_DB } from '../model/master.ts';
import { channelOf } from '../model/mixer-state.ts';
import { channelRole } from '../model/routing.ts';
import { changeMixer, noteInputCount } from '../operations/change-mixer.ts';
import { growChannelList } from '../operations/tracks.ts';
import { AsioAttribution } from './asio-attribution.tsx';
import { AsioInputSettingsPanel } from './asio-input-settings-panel.tsx';
import css from './hardware-bar.module.css';

/** dBFS above which an input counts as having a signal. */
const SIGNAL = -55;

/** The main input: which one, how it runs, and what arrives at it. */
export function HardwareBar() {
  const shell = useShell();
  const mixer = useEngine(mixerEngine);
  const devices = useEngine(audioDevices);
  const running = useSelected(({ mixer }) => mixer.running);
  // While the stream is starting, the device list and the buttons that check, reconnect or stop
  // the engine are disabled.
  const starting = useSelected(({ streaming }) => streaming.starting);
  const inputs = useSelected(({ mixer }) => mixer.hardwareInputs);
  const outputs = useSelected(({ mixer }) => mixer.hardwareOutputs);
  const deviceId = useSelected(({ mixer }) => mixer.inputDeviceId);
  // True only while an ASIO device is listed but another input is chosen. Once one is chosen, its
  // settings panel takes this place, so the attribution and the panel are never drawn together by
  // this component.
  const offersAsio = useSelected(
    ({ mixer }) => !isAsio(mixer.inputDeviceId) && mixer.inputDevices.some(({ deviceId }) => isAsio(deviceId)),
  );
  // Follows the attempt to reconnect: the button shows busy for as long as it runs, and the text
  // given with the attempt is for its failure.
  const reconnecting = useStatus();
  // Shared by both number fields. Its `max` also limits the row of meters, which has at least one:
  // a count of 0 draws one meter, 8 draws eight, and 200 would draw 128.
  const count = { min: 1, max: 128, style: { width: 60 } };

  return (
    <>
      <div className={css.bar}>
        <HardwareChoice />
        <Slot name="audio-format" />
        <NumberField
          {...count}
          label="Inputs"
          readOnly={running}
          value={inputs}
          onValue={(hardwareInputs) => {
            // The count is stored first, then the channel list is grown for the same number. The
            // outputs have no such second step. The field is read-only while the mixer runs, so
            // the number of inputs can't be typed over under a running engine.
            shell.run(changeMixer, { hardwareInputs });
            shell.run(growChannelList, hardwareInputs);
          }}
        />
        <NumberField
          {...count}
          label="Outputs"
          value={outputs}
          onValue={(hardwareOutputs) => shell.run(changeMixer, { hardwareOutputs })}
        />
        <Row>
          <Slot name="audio-detect" />
          <Button disabled={starting || running} onClick={() => probeAudioHardware(shell, mixer, devices)}>
            Check Channels
          </Button>
          <Button
            disabled={starting}
            busy={useSignal(reconnecting).isBusy}
            onClick={() =>
              reconnecting.attempt(() => mixer.startMixer(undefined, { anew: true }), 'Audio engine could not start')
            }
          >
            Reconnect Input
          </Button>
          <span className={css.apart}>
            <Button disabled={starting} onClick={() => mixer.stopMixer()}>
              Stop
            </Button>
          </span>
        </Row>
        <fieldset className={css.inputs} aria-label="Hardware input signal meters">
          {Array.from({ length: Math.min(Math.max(inputs, 1), count.max) }, (_, index) => index).map((index) => (
            <InputMeter key={index} index={index} />
          ))}
        </fieldset>
        <Readout />
      </div>
      {isAsio(deviceId) && (
        <AsioInputSettingsPanel
          key={deviceId}
          {...{ deviceId, running }}
          onCapabilities={({ channels }) => {
            // The driver's answer is noted for this device and also becomes the current count of
            // inputs. The panel is keyed by `deviceId`, so another ASIO device gets a fresh panel
            // rather than the state of the last one.
            shell.run(noteInputCount, deviceId, channels);
            shell.run(changeMixer, { hardwareInputs: channels });
          }}
        />
      )}
      {offersAsio && <AsioAttribution />}
    </>
  );
}

function HardwareChoice() {
  const shell = useShell();
  const mixer = useEngine(mixerEngine);
  const devices = useSelected(({ mixer }) => mixer.inputDevices);
  // `choose` closes over this value, so within one call it is still the device from before the
  // choice, which is what a failed start goes back to.
  const chosen = useSelected(({ mixer }) => mixer.inputDeviceId);
  const starting = useSelected(({ streaming }) => streaming.starting);

  // The new id is stored before anything is started, so the list shows it at once. If device A is
  // chosen and B fails to start, the state goes back to A. If the user has moved on to C while B
  // was starting, the id in the state is no longer B and C is left alone.
  const choose = async (inputDeviceId: string) => {
    shell.run(changeMixer, { inputDeviceId });
    if (isAsio(inputDeviceId)) {
      // Nothing is started for ASIO. The status tells the user to check the driver first, and as a
      // warning it takes the place of the usual readout.
      const status = warning('ASIO selected. Check driver settings, then click Reconnect Input to start.');
      shell.run(changeMixer, { status });
    } else if (!(await mixer.startMixer(inputDeviceId)) && shell.state.mixer.inputDeviceId === inputDeviceId) {
      shell.run(changeMixer, { inputDeviceId: chosen });
    }
  };
  return (
    <Choice
      label="Hardware"
      aria-label="Multitrack input device"
      style={{ width: 180 }}
      disabled={starting}
      of={devices.map(({ deviceId, label }) => [deviceId, label] as const)}
      value={chosen}
      missing={chosen ? 'Device unavailable' : 'Default browser input'}
      onValue={choose}
    />
  );
}

/** A click gives the selected channel this input. */
function InputMeter({ index }: { readonly index: number }) {
  const shell = useShell();
  const mixer = useEngine(mixerEngine);
  const studio = useEngine(songStudio);
  // Reads the level at the moment of the call. An input that the engine reports no level for
  // counts as the quietest, so the meter and the title have a number in any case.
  const peak = () => mixer.meters.get().inputs[index] ?? QUIETEST_DB;
  // Reduces the moving level to a yes or no: -54.9 dBFS counts as a signal, -55 doesn't.
  // Subscribing to the level itself would give a new value for nearly every reading.
  const hasSignal = useSignal({ subscribe: mixer.meters.subscribe, get: () => peak() > SIGNAL });
  const label = `Input ${index + 1}`;
  // Falls back to the first channel just as `patch` does, so the title names the channel that a
  // press would change.
  const selected = useSelected(({ mixer }) => (channelOf(mixer, mixer.selectedChannelId) ?? mixer.channels[0])?.name);

  // Reads the state at the time of the press instead of what was last drawn. The checks run from
  // general to particular: no channel at all ends it silently, a busy song or take refuses with a
  // message, and so does a channel whose role isn't 'track'. Only after that is the input changed.
  const patch = () => {
    const state = shell.state.mixer;
    const channel = channelOf(state, state.selectedChannelId) ?? state.channels[0];
    if (!channel) return;
    // It can't be taken back meanwhile.
    if (isSongOrTakeBusy(shell, studio)) return shell.say('Stop recording/playback before giving an input away here');
    if (channelRole(state.routing, channel.id) !== 'track') return shell.say(`${channel.name} has no input of its own`);
    void changeChannelInput(shell, mixer, channel.id, { inputSource: 'primary', inputIndex: index });
    shell.say(`${channel.name} listens to ${label} now. Ctrl+Z gives back what it had.`);
  };
  return (
    <button
      type="button"
      className={css.input}
      aria-label={label}
      data-signal={hasSignal || undefined}
      onPointerMove={({ currentTarget }) => {
        // Written straight to the element as the pointer moves, so the tooltip has a recent level
        // without the button being drawn again for it.
        currentTarget.title = `${label}: ${peak().toFixed(1)} dBFS. A press gives this input to ${selected}, the selected channel.`;
      }}
      onClick={patch}
    >
      <Meter aria-label={`${label} level`} source={mixer.meters} level={peak} />
      {index + 1}
    </button>
  );
}

/**
 * The engine's own status text is shown while no main input is open, and also in native mode.
 * Otherwise the line is put together from the state: at 48000 Hz with a buffer of 256 it ends in
 * "48000 Hz / 256 samples".
 */
function engineText({ mixer, streaming: { settings } }: State, hasInput: boolean): string {
  if (!hasInput || mixer.native) return mixer.status.text;
  return `${counted(mixer.hardwareInputs, 'channel')} / ${settings.audioSampleRate} Hz / ${settings.audioBufferSize} samples`;
}

function Readout() {
  const status = useSelected(({ mixer }) => mixer.status);
  const { standings } = useEngine(mixerEngine).inputs;
  // Only the standing 'open' counts; any other standing of the main input leaves the status text
  // in place.
  const hasInput = useSignal({ subscribe: standings.subscribe, get: () => standings.get().main === 'open' });
  const text = useSelected((state) => engineText(state, hasInput));
  // Returns one finished string, so the selection compares by its text and not as a new object on
  // each call.
  const sockets = useSelected(({ mixer }) => `${mixer.hardwareInputs} in / ${mixer.hardwareOutputs} out`);
  const armed = useSelected(({ mixer }) => mixer.channels.filter((channel) => channel.armed).length);
  return (
    <div className={css.readout} title={status.text}>
      {status.tone === 'warn' ? (
        <Notice tone="warn">{status.text}</Notice>
      ) : (
        <>
          <span>
            {sockets} · <strong>{armed} armed</strong>
          </span>
          <span>{text}</span>
        </>
      )}
    </div>
  );
}
