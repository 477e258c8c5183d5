import type { ReactNode } from 'react';
import { Badge, Button, Column, Disclosure, Fader, Notice, Select } from '../../kit/index.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { audioDevices } from '../engine/audio-devices.ts';
import { outputMonitor } from '../engine/output-monitor.ts';
import { isMonitorFeed, isMonitorPath, type MonitorFeedName } from '../model/audio-output.ts';
import { isUsualOutput } from '../model/devices.ts';
import { updateAudioMaster } from '../operations/channels.ts';
import css from './master-section.module.css';

const OFF = '__off';

const badges = { off: 'Monitor off', connecting: 'Connecting…', on: 'Monitor on' };

const feeds: Readonly<Record<MonitorFeedName, string>> = {
  master: 'Master Bus',
  program: 'Program mix',
  channels: 'MON channels',
  dry: 'Dry MON channels',
};

const percentScale = [
  ['100', 1],
  ['50', 0.5],
  ['0', 0],
] as const;

/** Local listening. Its children, the master's controls, stand beside its fader. */
export function AudioOutputMonitor({ children }: { readonly children: ReactNode }) {
  const shell = useShell();
  const monitor = useEngine(outputMonitor);
  const { deviceId, feed, mode, enabled, phase, status, testing } = useSignal(monitor.state);
  const outputs = useSignal(useEngine(audioDevices).outputs).filter((one) => !isUsualOutput(one.deviceId));
  const level = useSelected(({ mixer }) => mixer.master.monitorVolume);
  const connecting = phase === 'connecting';
  const selected = isUsualOutput(deviceId) ? '' : deviceId;
  const isMissing = selected !== '' && !outputs.some((one) => one.deviceId === selected);
  const troubled = status.tone === 'warn';

  return (
    <section className={css.monitor} aria-label="Master and monitoring">
      <Select
        label="Monitor output"
        aria-label="Monitor output device"
        disabled={connecting}
        // One that waits for its output must be possible to turn off.
        value={enabled || connecting ? selected : OFF}
        onChange={({ target: { value } }) =>
          value === OFF ? monitor.stopOutputMonitoring() : monitor.selectMonitorOutput(value)
        }
      >
        <option value={OFF}>Monitoring off</option>
        <option value="">System default</option>
        {isMissing && <option value={selected}>Saved output unavailable</option>}
        {outputs.map((output) => (
          <option key={output.deviceId} value={output.deviceId}>
            {output.label}
          </option>
        ))}
      </Select>
      <div className={css.faders}>
        {children}
        <Column grow gap={4}>
          <span className={css.caption}>Monitor</span>
          <Fader
            aria-label="Monitor output level"
            max={1}
            value={level}
            reading={`${Math.round(level * 100)}%`}
            scale={percentScale}
            onValue={(monitorVolume) => shell.run(updateAudioMaster, { monitorVolume })}
          />
          <div className={css.foot} title={status.text}>
            <Badge tone={phase === 'on' ? 'ready' : 'plain'}>{badges[phase]}</Badge>
            <Button disabled={testing} onClick={() => monitor.playMonitorTestTone()}>
              {testing ? 'Testing…' : 'Test output'}
            </Button>
          </div>
        </Column>
      </div>
      {troubled && <Notice tone="warn">{status.text}</Notice>}
      <Disclosure title="Monitor options">
        <Column>
          <Select
            label="Listen to"
            aria-label="Monitor audio feed"
            disabled={connecting}
            value={feed}
            onChange={({ target: { value } }) => isMonitorFeed(value) && monitor.changeMonitorFeed(value)}
          >
            {Object.entries(feeds)
              .filter(([name]) => name !== 'dry' || mode === 'direct')
              .map(([name, words]) => (
                <option key={name} value={name}>
                  {words}
                </option>
              ))}
          </Select>
          <Select
            label="Path"
            aria-label="Monitor path"
            disabled={connecting}
            value={mode}
            onChange={({ target: { value } }) => isMonitorPath(value) && monitor.changeMonitorPath(value)}
          >
            <option value="compatibility">Compatibility</option>
            <option value="direct">Direct mixer output · lower latency</option>
          </Select>
          <Button onClick={() => monitor.chooseMonitorOutput()}>Choose output…</Button>
          <Button onClick={() => monitor.refreshMonitorOutputs()}>Refresh outputs</Button>
          {!troubled && <p className={css.note}>{status.text}</p>}
        </Column>
      </Disclosure>
    </section>
  );
}
