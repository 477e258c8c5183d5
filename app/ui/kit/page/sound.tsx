import { useState } from 'react';
import { Panel, ParameterKnob } from '../index.ts';
import { States, states } from './states.tsx';

export function SoundControls() {
  const [tone, setTone] = useState(1000);
  const [pan, setPan] = useState(-0.4);
  const { error: _, ...knobStates } = states.field;
  return (
    <Panel title="Sound">
      <States
        of={knobStates}
        rows={{
          knob: (state) => (
            <ParameterKnob
              {...state}
              {...{ label: 'Tone', caption: 'Tone', min: 20, max: 20_000, step: 1, resetValue: 1000 }}
              logarithmic
              value={tone}
              format={(hertz) => `${hertz} Hz`}
              onChange={setTone}
            />
          ),
          compact: (state) => (
            <ParameterKnob
              {...state}
              {...{ label: 'Pan', caption: 'PAN', min: -1, max: 1, step: 0.01, resetValue: 0 }}
              compact
              value={pan}
              onChange={setPan}
            />
          ),
        }}
      />
    </Panel>
  );
}
