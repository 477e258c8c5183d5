import { type ReactNode, useState } from 'react';
import { DAY, previewTimecodeMapping } from '../../../../shared/lighting/timecode.ts';
import { compositionClock } from '../../../compositor/engine/composition-clock.ts';
import {
  CheckBox,
  Choice,
  Column,
  Disclosure,
  FileButton,
  Group,
  NumberField,
  Row,
  StatusLine,
} from '../../../kit/index.ts';
import { useEngine } from '../../../shell/views/use-engine.ts';
import { useSignal } from '../../../shell/views/use-signal.ts';
import { lightingMidi } from '../../engine/playback/lighting-midi.ts';
import { ltcInspection } from '../../engine/playback/ltc-inspection.ts';
import { type MonitorSwitches, timecodeMonitors } from '../../engine/playback/timecode-monitors.ts';
import { previewLtcRangeMapping } from '../../model/timecode/ltc-wav.ts';
import { clockReading, mappingReading, mmcReading, mtcReading, rangeReading } from '../../model/timecode/readings.ts';
import common from '../lighting.module.css';
import { useConsole, useDesk } from '../use-desk.ts';
import css from './playback.module.css';
import { useControls, useForm } from './use-playback.ts';

const useMonitors = () => useEngine(timecodeMonitors);
const useMediaTime = () => Math.min(DAY, useSignal(useEngine(compositionClock).playhead));

type MonitorSwitchProps = { readonly name: keyof MonitorSwitches; readonly label: string; readonly possible: boolean };

export function MonitorSwitch({ name, label, possible }: MonitorSwitchProps) {
  const monitors = useMonitors();
  return (
    <CheckBox
      label={label}
      checked={useSignal(monitors.switches)[name]}
      disabled={!possible}
      onChange={({ target }) => monitors.set({ [name]: target.checked })}
    />
  );
}

type Words = { readonly children: ReactNode };

const Reading = ({ children }: Words) => <p className={css.reading}>{children}</p>;
const Note = ({ children }: Words) => <p className={common.note}>{children}</p>;

/** Closed, it draws none of its ticking lines. */
export function TimecodeDrawer() {
  const [open, setOpen] = useState(false);
  return (
    <Disclosure title="Advanced timecode monitors" onToggle={({ currentTarget }) => setOpen(currentTarget.open)}>
      {open && (
        <Column gap={8}>
          <MtcLine />
          <Note>
            MTC requires three continuous decoded frames before reporting locked, then reports held and lost states
            without granting authority. Quarter-frame works with normal permission; full-frame locate requires the
            separate SysEx permission selected before connecting.
          </Note>
          <ClockLine />
          <Note>
            MIDI Start, Continue, Stop and 24-pulse clock are monitored only after explicit session enablement. They
            cannot start, stop, seek or synchronize Corvellan media, cues, timelines, broadcasts or lighting output.
          </Note>
          <MachineControl />
          <MtcRehearsal />
          <LtcFile />
        </Column>
      )}
    </Disclosure>
  );
}

function MtcLine() {
  const { frame, lock } = useMonitors();
  return <Reading>{mtcReading(useSignal(frame), useSignal(lock))}</Reading>;
}

function ClockLine() {
  return <Reading>{clockReading(useSignal(useMonitors().clock))}</Reading>;
}

function MachineControl() {
  const { mmcMessage, mmcText, switches } = useMonitors();
  const { sysexGranted } = useSignal(useEngine(lightingMidi).state);
  const [{ mmc }, device] = [useSignal(switches), useForm('device')];
  return (
    <>
      <Reading>{mmcReading(useSignal(mmcMessage), sysexGranted)}</Reading>
      <Note>
        MMC starts as a monitor. Record, fast-forward and rewind remain monitor-only even when the bounded composition
        gate below is enabled.
      </Note>
      <Group title="MMC composition transport">
        <MonitorSwitch name="control" label="Allow safe MMC composition commands" possible={mmc && device !== ''} />
        <Reading>{useSignal(mmcText)}</Reading>
        <Note>
          Select one exact MIDI input first. Play, Deferred Play, Pause, Stop and in-range Locate may control only the
          composition timeline. This session-only gate never starts or stops a stream, recording, broadcast, lighting
          cue, USB, Art-Net, sACN or Hue output.
        </Note>
      </Group>
    </>
  );
}

type PreviewRowProps = { readonly source: 'mtc' | 'ltc'; readonly label: string; readonly possible: boolean };

function PreviewRow({ source, label, possible }: PreviewRowProps) {
  const { forms } = useControls();
  return (
    <Row data-context-actions style={{ alignItems: 'end' }}>
      <CheckBox
        grow
        label={label}
        checked={useForm(`${source}Preview`)}
        disabled={!possible}
        onChange={({ target }) => forms.change({ [`${source}Preview`]: target.checked })}
      />
      <NumberField
        label="Offset (seconds)"
        min={-DAY}
        max={DAY}
        step={0.001}
        value={useForm(`${source}Offset`)}
        style={{ width: 120 }}
        onValue={(offset) => forms.change({ [`${source}Offset`]: offset })}
        onClear={() => forms.change({ [`${source}Offset`]: 0 })}
      />
    </Row>
  );
}

function MtcRehearsal() {
  const { switches, chaseText } = useMonitors();
  const { mtc } = useSignal(switches);
  const chasing = useSignal(chaseText);
  const isPaired = useSignal(useConsole().link.state).client !== undefined;
  const hasMarkers = useDesk(({ show }) => show.timeline.length > 0);
  return (
    <Group title="MTC composition mapping rehearsal">
      <PreviewRow source="mtc" label="Preview mapping only" possible={mtc} />
      <MappingLine />
      <Note>
        This dry run compares clocks only. It cannot seek media, follow the lighting timeline, trigger cues, send engine
        commands, or arm output.
      </Note>
      <MonitorSwitch
        name="chase"
        label="Enable simulation-only MTC timeline chase"
        possible={mtc && !isPaired && hasMarkers}
      />
      <Reading>{isPaired ? 'Pairing a local companion blocks MTC timeline chase' : chasing}</Reading>
      <Note>
        The chase recalls timeline scenes only in the browser simulation worker. A paired companion disables and
        releases it. Held signal keeps the last simulated state; loss, discontinuity, disable, or loss of simulation
        authority releases playback until three continuous frames reacquire lock. It never seeks composition media,
        controls a broadcast, or arms USB/network output.
      </Note>
    </Group>
  );
}

function MappingLine() {
  const monitors = useMonitors();
  const [frame, lock, time] = [useSignal(monitors.frame), useSignal(monitors.lock), useMediaTime()];
  const preview = previewTimecodeMapping(useForm('mtcPreview'), frame?.position, lock, useForm('mtcOffset'), time);
  return <Reading>{mappingReading(preview, time)}</Reading>;
}

const ltcRates = [
  [0, '24 fps'],
  [1, '25 fps'],
  [2, '29.97 drop-frame'],
  [3, '30 fps'],
] as const;

function LtcFile() {
  const inspection = useEngine(ltcInspection);
  return (
    <Group title="Offline LTC WAV inspection">
      <Row data-context-actions style={{ alignItems: 'end' }}>
        <Choice
          grow
          label="Expected rate"
          of={ltcRates}
          value={useForm('ltcRate')}
          onValue={(code) => inspection.chooseRate(code)}
        />
        <FileButton accept="audio/wav,.wav" onFile={(file) => inspection.analyzeLtcFile(file)}>
          Analyze WAV file
        </FileButton>
      </Row>
      <StatusLine of={inspection.status} />
      <PreviewRow source="ltc" label="Preview LTC range mapping" possible={useForm('ltcRange') !== null} />
      <RangeLine />
      <Note>
        File analysis and range mapping are local rehearsals only. Audio is not uploaded, played, retained, or used to
        seek media, trigger cues, or control lighting output.
      </Note>
    </Group>
  );
}

function RangeLine() {
  const preview = previewLtcRangeMapping(
    useForm('ltcPreview'),
    useForm('ltcRange'),
    useForm('ltcOffset'),
    useMediaTime(),
  );
  return <Reading>{rangeReading(preview)}</Reading>;
}
