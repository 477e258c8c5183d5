/*
 * Draws the local listening controls: the output device, a level fader beside the master's
 * controls, a test tone, and the feed and path options. Device, feed, path and phase come from the
 * output monitor's state, and their handlers call that engine. The level is different: it belongs
 * to the mixer state and is changed by an operation run through the shell. The component keeps no
 * state of its own, so what it shows follows those two sources.
 */
import type { ReactNode } from 'react';
import { Badge, Button, Choice, Column, Disclosure, Fader, Notice } from '../../kit/index.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { audioDevices } from '../engine/audio-devices.ts';
import { outputMonitor } from '../engine/output-monitor.ts';
import type { MonitorFeedName } from '../model/audio-output.ts';
import { isUsualOutput } from '../model/devices.ts';
import { updateAudioMaster } from '../operations/channels.ts';
import css from './master-section.module.css';

/**
 * Turning monitoring off and taking the system default are separate entries in one list, so off
 * needs a value that no device id equals.
 */
const OFF = '__off';

/**
 * Looked up by phase, so a further phase needs an entry here.
 */
const badges = { off: 'Monitor off', connecting: 'Connecting…', on: 'Monitor on' };

/**
 * These feeds are offered on both paths; the dry feed is added only while the path is direct.
 */
const feeds: readonly (readonly [MonitorFeedName, string])[] = [
  ['master', 'Master Bus'],
  ['program', 'Program mix'],
  ['channels', 'MON channels'],
];

/**
 * Labels are percentages, while positions use the fader's own range from 0 to 1.
 */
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
  // The usual outputs are left out because the list has its own "System default" entry, which
  // would otherwise appear twice.
  const outputs = useSignal(useEngine(audioDevices).outputs).filter((one) => !isUsualOutput(one.deviceId));
  // A fraction from 0 to 1, rounded only for reading: 0.756 is shown as 76%.
  const level = useSelected(({ mixer }) => mixer.master.monitorVolume);
  // Locks the output, feed and path choices while a connection is being made. It also makes the
  // output choice show the selected device even if `enabled` is still false.
  const connecting = phase === 'connecting';
  // A usual device id is turned into the value of the "System default" entry. Since such ids are
  // filtered from the list, the id itself would match no entry.
  const selected = isUsualOutput(deviceId) ? '' : deviceId;
  // Decides where the status text goes: a warning stands in the open as a notice, other text is a
  // quiet note inside the options.
  const troubled = status.tone === 'warn';

  // Choosing "Monitoring off" stops the monitor; other entries, the system default included, are
  // passed on as the output to select.
  return (
    <section className={css.monitor} aria-label="Master and monitoring">
      <Choice
        label="Monitor output"
        aria-label="Monitor output device"
        disabled={connecting}
        of={[
          [OFF, 'Monitoring off'],
          ['', 'System default'],
          ...outputs.map((output) => [output.deviceId, output.label] as const),
        ]}
        // One that waits for its output must be possible to turn off.
        value={enabled || connecting ? selected : OFF}
        missing="Saved output unavailable"
        onValue={(chosen) => (chosen === OFF ? monitor.stopOutputMonitoring() : monitor.selectMonitorOutput(chosen))}
      />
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
          <Choice
            label="Listen to"
            aria-label="Monitor audio feed"
            disabled={connecting}
            of={mode === 'direct' ? [...feeds, ['dry', 'Dry MON channels']] : feeds}
            value={feed}
            onValue={(chosen) => monitor.changeMonitorFeed(chosen)}
          />
          <Choice
            label="Path"
            aria-label="Monitor path"
            disabled={connecting}
            of={{ compatibility: 'Compatibility', direct: 'Direct mixer output · lower latency' }}
            value={mode}
            onValue={(chosen) => monitor.changeMonitorPath(chosen)}
          />
          <Button onClick={() => monitor.chooseMonitorOutput()}>Choose output…</Button>
          <Button onClick={() => monitor.refreshMonitorOutputs()}>Refresh outputs</Button>
          {!troubled && <p className={css.note}>{status.text}</p>}
        </Column>
      </Disclosure>
    </section>
  );
}
