import type { LightingMidiBinding } from '../../../../shared/lighting/collections.ts';
import { MidiQuestion } from '../../../control/views/midi-conflict.tsx';
import {
  Button,
  CheckBox,
  Choice,
  Column,
  Grid,
  Notice,
  NumberField,
  Panel,
  Row,
  StatusLine,
  Table,
  withDeleteConfirmation,
} from '../../../kit/index.ts';
import { useEngine } from '../../../shell/views/use-engine.ts';
import { useSignal } from '../../../shell/views/use-signal.ts';
import { lightingMidi } from '../../engine/playback/lighting-midi.ts';
import { changeEntry, withoutEntry } from '../../model/playback/entries.ts';
import { actionChoices, actionValueOf } from '../../model/playback/midi-mappings.ts';
import common from '../lighting.module.css';
import { useConsole, useShow } from '../use-desk.ts';
import css from './playback.module.css';
import { MonitorSwitch, TimecodeDrawer } from './timecode-drawer.tsx';
import { useControls, useEngineEnabled, useForm } from './use-playback.ts';

export function MidiPanel() {
  return (
    <Panel title="Lighting MIDI connections" aria-label="Lighting MIDI connections" data-midi-block>
      <Connection />
      <hr className={css.rule} />
      <NewMapping />
      <Mappings />
      <TimecodeDrawer />
    </Panel>
  );
}

function Connection() {
  const midi = useEngine(lightingMidi);
  const { forms } = useControls();
  const { connected, wanted, sysexGranted } = useSignal(midi.state);
  const isLive = useEngineEnabled() && connected;
  return (
    <Column data-context-actions>
      <Row wrap>
        <Button tone={connected ? 'plain' : 'primary'} onClick={() => void midi.connectLightingMidi()}>
          {connected ? 'Refresh MIDI access' : 'Connect MIDI controller'}
        </Button>
        <Button disabled={!connected} onClick={() => midi.disconnect()}>
          Disconnect MIDI
        </Button>
      </Row>
      <Grid least={260} gap={0}>
        <CheckBox
          label="Enable lighting MIDI commands"
          checked={isLive && wanted}
          disabled={!isLive}
          onChange={({ target }) => midi.wantCommands(target.checked)}
        />
        <CheckBox
          label="Request SysEx monitoring permission"
          checked={useForm('requestSysex')}
          disabled={connected}
          onChange={({ target }) => forms.change({ requestSysex: target.checked })}
        />
      </Grid>
      <Row wrap style={{ gap: '0 16px' }}>
        <MonitorSwitch name="mtc" label="Monitor MTC" possible={isLive} />
        <MonitorSwitch name="transport" label="Monitor MIDI transport" possible={isLive} />
        <MonitorSwitch name="mmc" label="Monitor MMC" possible={isLive && sysexGranted} />
      </Row>
      <StatusLine of={midi.status} />
      <LastMessage />
    </Column>
  );
}

function LastMessage() {
  return <p className={common.note}>{useSignal(useEngine(lightingMidi).lastMessage)}</p>;
}

function NewMapping() {
  const midi = useEngine(lightingMidi);
  const { forms } = useControls();
  const { inputs, learning, taken } = useSignal(midi.state);
  const whole = (field: 'channel' | 'number') => (typed: number) => forms.change({ [field]: Math.round(typed) });
  return (
    <Column data-context-actions>
      <Row style={{ alignItems: 'end' }}>
        <Choice
          grow
          label="Input device"
          aria-label="Lighting MIDI input"
          of={[['', 'All available inputs'], ...inputs.map(({ id, name }) => [id, name] as const)]}
          value={useForm('device')}
          missing="Selected device disconnected"
          onValue={(device) => midi.chooseInput(device)}
        />
        <Choice
          grow
          label="Action"
          aria-label="Lighting MIDI action"
          of={actionChoices(useShow()).map(({ value, label }) => [value, label] as const)}
          value={useForm('actionValue')}
          onValue={(actionValue) => forms.change({ actionValue })}
        />
        <Button
          pressed={learning}
          disabled={!useEngineEnabled()}
          style={{ width: 136 }}
          onClick={() => midi.toggleLearn()}
        >
          {learning ? 'Cancel MIDI learn' : 'MIDI learn'}
        </Button>
      </Row>
      <Row style={{ alignItems: 'end' }}>
        <NumberField
          grow
          label="Channel"
          title="0 is any channel"
          min={0}
          max={16}
          value={useForm('channel')}
          onValue={whole('channel')}
        />
        <Choice
          grow
          label="Message"
          of={{ cc: 'CC', note: 'Note' }}
          value={useForm('messageType')}
          onValue={(messageType) => forms.change({ messageType })}
        />
        <NumberField
          grow
          label="Note / CC number"
          min={0}
          max={127}
          value={useForm('number')}
          onValue={whole('number')}
        />
        <Button style={{ width: 136 }} onClick={() => midi.learnLightingMidiBinding()}>
          Add mapping
        </Button>
      </Row>
      {taken && (
        <MidiQuestion
          label={`${taken.control.type.toUpperCase()} ${taken.control.number}`}
          targets={taken.targets}
          onReplace={() => midi.settle('replace')}
          onKeepBoth={undefined}
          onCancel={() => midi.settle('cancel')}
        />
      )}
      {learning && <Notice>Listening for a MIDI button or fader / no mapped actions will run during learning</Notice>}
    </Column>
  );
}

function Mappings() {
  const desk = useConsole();
  const show = useShow();
  const canLearn = useEngineEnabled();
  const labels = new Map(actionChoices(show).map(({ value, label }) => [value, label]));
  const commit = (midiBindings: readonly LightingMidiBinding[]) => desk.commitShow({ ...desk.show, midiBindings });
  if (show.midiBindings.length === 0) {
    return (
      <p className={common.note}>
        No mappings yet. {canLearn ? 'Choose' : 'Turn the lighting engine on, choose'} an action, press MIDI learn, and
        touch a control.
      </p>
    );
  }
  return (
    <Table columns={['Device / Channel', 'Input', 'Action', 'Range', 'Actions']}>
      {show.midiBindings.map(({ id, deviceName, channel, type, number, action, ...range }) => (
        <tr key={id}>
          <td>
            {deviceName || 'Any input'} / {channel || 'Any channel'}
          </td>
          <td>
            {type.toUpperCase()} {number}
          </td>
          <th>{labels.get(actionValueOf(action))}</th>
          <td>
            <Row>
              {(['min', 'max'] as const).map((end) => (
                <NumberField
                  key={end}
                  aria-label={`${id} ${end}`}
                  min={0}
                  max={1}
                  step={0.05}
                  value={range[end]}
                  style={{ width: 60 }}
                  onValue={(value) => commit(changeEntry(desk.show.midiBindings, id, { [end]: value }))}
                />
              ))}
            </Row>
          </td>
          <td>
            <Button
              tone="quiet"
              onClick={withDeleteConfirmation(() => commit(withoutEntry(desk.show.midiBindings, id)), 'Remove')}
            >
              Remove
            </Button>
          </td>
        </tr>
      ))}
    </Table>
  );
}
