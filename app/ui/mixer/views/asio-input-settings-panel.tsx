/*
 * Asks a driver for its capabilities through the bridge, then offers a sample rate and a buffer
 * size that are stored under a key made from the device id. The choices are drawn only while
 * `found` holds an answer, so a check has to come first, and opening the driver's own panel makes
 * another one necessary. Checks, panel and saves all run through one status, whose busy flag
 * disables the controls until the work ends.
 */
import { useState } from 'react';
import type { AsioCapabilities, AsioInputSettings } from '../../../shared/native-capture.ts';
import { Button, Choice, Disclosure, Row, StatusLine } from '../../kit/index.ts';
import { useServices } from '../../shell/views/use-services.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { useStatus } from '../../shell/views/use-status.ts';
import { allowedBuffers, allowedRates, asioSettingsKey, readAsioSettings } from '../model/asio-settings.ts';
import { AsioNotice } from './asio-attribution.tsx';

type AsioInputSettingsPanelProps = {
  /** Give it as the key too: what was found out holds for one driver. */
  readonly deviceId: string;
  readonly running: boolean;
  /**
   * Called only when a check brings an answer; it is not called when the driver panel clears the
   * earlier one.
   */
  readonly onCapabilities: (capabilities: AsioCapabilities) => void;
};

/** Asks a driver what it can do, and keeps the rate and the buffer for its next start. */
export function AsioInputSettingsPanel({ deviceId, running, onCapabilities }: AsioInputSettingsPanelProps) {
  const { bridge, storage } = useServices();
  const status = useStatus();
  const { isBusy } = useSignal(status);
  // Read once, when the component mounts. A new device id without a new key would keep the former
  // driver's settings on show while saves went to the new device's entry.
  const [settings, setSettings] = useState(() => readAsioSettings(storage.get(asioSettingsKey(deviceId))));
  const [found, setFound] = useState<AsioCapabilities>();
  const disabled = isBusy || running;

  const check = async () => {
    // Without a bridge this yields undefined, so the choices and channel names are not drawn.
    const capabilities = await bridge?.windowsAudio({ op: 'asio-probe', deviceId });
    setFound(capabilities);
    if (capabilities) onCapabilities(capabilities);
    return '';
  };
  const openPanel = async () => {
    if (!(await bridge?.windowsAudio({ op: 'asio-panel', deviceId }))) return undefined;
    // The user may have changed the driver in its panel, so the earlier answer is dropped together
    // with the choices built on it.
    setFound(undefined);
    return 'Driver settings closed. Check driver to refresh its capabilities.';
  };
  // Builds the props that both choices share. Zero comes first and leaves the value to the driver;
  // rates of 44100 and 48000 follow as "44100 Hz" and "48000 Hz". A stored 96000 outside that list
  // has "96000 Hz unavailable" as its missing text.
  const choice = (field: keyof AsioInputSettings, usual: string, unit: string, values: readonly number[]) => ({
    disabled,
    of: [[0, usual], ...values.map((value) => [value, `${value} ${unit}`] as const)] as const,
    value: settings[field],
    missing: `${settings[field]} ${unit} unavailable`,
    onValue(value: number) {
      // The other field is copied along, because both are stored as one object: a new buffer keeps
      // the chosen rate.
      const chosen = { ...settings, [field]: value };
      setSettings(chosen);
      void status.attempt(async () => {
        await storage.set(asioSettingsKey(deviceId), chosen);
        return 'Saved. Reconnect Input to apply.';
      }, 'Could not save the ASIO input settings.');
    },
  });

  // Channels are numbered from 1 but their names are indexed from 0: number 2 reads
  // `channelNames[1]`, and shows "Input 2" if that is blank.
  return (
    <AsioNotice aria-label="ASIO input settings" heading="ASIO® input">
      <Row wrap style={{ alignItems: 'end' }}>
        <Button disabled={disabled} onClick={() => status.attempt(check, 'ASIO driver unavailable')}>
          Check driver
        </Button>
        <Button disabled={disabled} onClick={() => status.attempt(openPanel, 'ASIO driver unavailable')}>
          Driver settings
        </Button>
        {found && (
          <>
            <Choice
              label="Sample rate"
              aria-label="ASIO sample rate"
              {...choice('sampleRate', 'Use driver clock', 'Hz', allowedRates(found))}
            />
            <Choice
              label="Buffer"
              aria-label="ASIO buffer frames"
              {...choice('bufferFrames', 'Driver preferred', 'frames', allowedBuffers(found.buffer))}
            />
          </>
        )}
      </Row>
      {found && (
        <Disclosure
          title="Input channel names"
          state={`${found.channels} inputs · ${found.sampleRate} Hz · preferred buffer ${found.buffer.preferred} frames`}
        >
          {Array.from({ length: found.channels }, (_, index) => index + 1).map((number) => (
            <p key={number}>
              {number}. {found.channelNames[number - 1] || `Input ${number}`}
            </p>
          ))}
        </Disclosure>
      )}
      {running ? <StatusLine>Stop this input before changing driver settings.</StatusLine> : <StatusLine of={status} />}
    </AsioNotice>
  );
}
