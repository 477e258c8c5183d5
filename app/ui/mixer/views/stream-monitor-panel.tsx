/*
 * Shows the settings of the headphone monitor and passes each choice straight to the
 * `StreamMonitor` it is given. The panel keeps no state: source, output, level and phase come from
 * the monitor's signal, and a change shows once that signal has changed. An empty output stands
 * for off and disables the start button.
 */
import { Button, Choice, Column, Disclosure, Row, Slider, StatusLine } from '../../kit/index.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { audioDevices } from '../engine/audio-devices.ts';
import type { StreamMonitor } from '../engine/stream-monitor.ts';
import css from './master-section.module.css';

/**
 * Keyed by the monitor's phase. Each text names what a press would do, except while connecting,
 * when the button is disabled.
 */
const actions = { off: 'Start monitoring', connecting: 'Connecting…', on: 'Stop monitoring' };

export function StreamMonitorPanel({ monitor }: { readonly monitor: StreamMonitor }) {
  const { source, output, level, phase } = useSignal(monitor.state);
  // The device called `default` is taken out because the list below offers it itself as “System
  // default”; otherwise it would stand there twice.
  const outputs = useSignal(useEngine(audioDevices).outputs).filter(({ deviceId }) => deviceId !== 'default');
  return (
    <Disclosure title="Headphone monitoring" state={phase === 'on' ? 'On' : 'Off'}>
      <Column>
        <Choice
          label="Listen to"
          aria-label="Streaming monitor source"
          of={{ program: 'Stream mix · effects and delay', input: 'Input · before stream effects' }}
          value={source}
          onValue={(chosen) => monitor.listenTo(chosen)}
        />
        <Choice
          label="Output"
          aria-label="Streaming monitor output"
          of={[
            ['', 'Off'],
            ['default', 'System default'],
            ...outputs.map(({ deviceId, label }) => [deviceId, label] as const),
          ]}
          value={output}
          missing="Device unavailable"
          onValue={(chosen) => monitor.start({ output: chosen })}
        />
        <Slider
          label="Level"
          aria-label="Streaming monitor level"
          max={1}
          step={0.01}
          value={level}
          reading={`${Math.round(level * 100)}%`}
          onChange={({ target }) => monitor.setLevel(target.valueAsNumber)}
        />
        <Row wrap>
          <Button
            disabled={phase === 'connecting' || !output}
            onClick={() => (phase === 'on' ? monitor.stop() : monitor.start())}
          >
            {actions[phase]}
          </Button>
          <Button onClick={() => monitor.refreshOutputs()}>Refresh outputs</Button>
        </Row>
        <StatusLine of={monitor.status} />
        <p className={css.note}>Use headphones to avoid feedback. Monitoring does not change the broadcast.</p>
      </Column>
    </Disclosure>
  );
}
