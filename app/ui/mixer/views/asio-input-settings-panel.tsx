import { useState } from 'react';
import type { AsioCapabilities, AsioInputSettings } from '../../../shared/native-capture.ts';
import { Button, Disclosure, Notice, Row, Select } from '../../kit/index.ts';
import { useAttempt } from '../../shell/views/use-attempt.ts';
import { useServices } from '../../shell/views/use-services.ts';
import { allowedBuffers, allowedRates, asioSettingsKey, readAsioSettings } from '../model/asio-settings.ts';
import { AsioNotice } from './asio-attribution.tsx';

type AsioInputSettingsPanelProps = {
  /** Give it as the key too: what was found out holds for one driver. */
  readonly deviceId: string;
  readonly running: boolean;
  readonly onCapabilities: (capabilities: AsioCapabilities) => void;
};

/** Asks a driver what it can do, and keeps the rate and the buffer for its next start. */
export function AsioInputSettingsPanel({ deviceId, running, onCapabilities }: AsioInputSettingsPanelProps) {
  const { bridge, storage } = useServices();
  const { attempt, problem, busy } = useAttempt('ASIO driver unavailable');
  const [settings, setSettings] = useState(() => readAsioSettings(storage.get(asioSettingsKey(deviceId))));
  const [found, setFound] = useState<AsioCapabilities>();
  const [status, setStatus] = useState('');
  const disabled = busy || running;

  const check = async () => {
    const capabilities = await bridge?.windowsAudio({ op: 'asio-probe', deviceId });
    setFound(capabilities);
    setStatus('');
    if (capabilities) onCapabilities(capabilities);
  };
  const openPanel = async () => {
    if (!(await bridge?.windowsAudio({ op: 'asio-panel', deviceId }))) return;
    setFound(undefined);
    setStatus('Driver settings closed. Check driver to refresh its capabilities.');
  };
  const choice = (field: keyof AsioInputSettings) => ({
    disabled,
    value: settings[field],
    onChange({ target }: { readonly target: HTMLSelectElement }) {
      const chosen = { ...settings, [field]: Number(target.value) };
      setSettings(chosen);
      storage.set(asioSettingsKey(deviceId), chosen).then(
        () => setStatus('Saved. Reconnect Input to apply.'),
        () => setStatus('Could not save the ASIO input settings.'),
      );
    },
  });

  return (
    <AsioNotice aria-label="ASIO input settings" heading="ASIO® input">
      <Row wrap style={{ alignItems: 'end' }}>
        <Button disabled={disabled} onClick={() => attempt(check)}>
          Check driver
        </Button>
        <Button disabled={disabled} onClick={() => attempt(openPanel)}>
          Driver settings
        </Button>
        {found && (
          <>
            <Select label="Sample rate" aria-label="ASIO sample rate" {...choice('sampleRate')}>
              <option value={0}>Use driver clock</option>
              {optionsOf(allowedRates(found), 'Hz')}
            </Select>
            <Select label="Buffer" aria-label="ASIO buffer frames" {...choice('bufferFrames')}>
              <option value={0}>Driver preferred</option>
              {optionsOf(allowedBuffers(found.buffer), 'frames')}
            </Select>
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
      {problem && <Notice tone="error">{problem}</Notice>}
      <p role="status">{running ? 'Stop this input before changing driver settings.' : status}</p>
    </AsioNotice>
  );
}

const optionsOf = (values: readonly number[], unit: string) =>
  values.map((value) => (
    <option key={value} value={value}>
      {value} {unit}
    </option>
  ));
