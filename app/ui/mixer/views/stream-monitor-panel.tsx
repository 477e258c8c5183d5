import { Button, Column, Disclosure, Row, Select, Slider } from '../../kit/index.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { audioDevices } from '../engine/audio-devices.ts';
import type { StreamMonitor } from '../engine/stream-monitor.ts';
import css from './master-section.module.css';

const actions = { off: 'Start monitoring', connecting: 'Connecting…', on: 'Stop monitoring' };

export function StreamMonitorPanel({ monitor }: { readonly monitor: StreamMonitor }) {
  const { source, output, level, phase, status } = useSignal(monitor.state);
  const outputs = useSignal(useEngine(audioDevices).outputs).filter(({ deviceId }) => deviceId !== 'default');
  return (
    <Disclosure title="Headphone monitoring" state={phase === 'on' ? 'On' : 'Off'}>
      <Column>
        <Select
          label="Listen to"
          aria-label="Streaming monitor source"
          value={source}
          onChange={({ target }) => monitor.listenTo(target.value === 'input' ? 'input' : 'program')}
        >
          <option value="program">Stream mix · effects and delay</option>
          <option value="input">Input · before stream effects</option>
        </Select>
        <Select
          label="Output"
          aria-label="Streaming monitor output"
          value={output}
          onChange={({ target }) => monitor.start({ output: target.value })}
        >
          <option value="">Off</option>
          <option value="default">System default</option>
          {outputs.map(({ deviceId, label }) => (
            <option key={deviceId} value={deviceId}>
              {label}
            </option>
          ))}
        </Select>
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
        {status && <p role="status">{status}</p>}
        <p className={css.note}>Use headphones to avoid feedback. Monitoring does not change the broadcast.</p>
      </Column>
    </Disclosure>
  );
}
