/*
 * Shows the engine's timing figures and the slot values of one universe, beside the rehearsal
 * checks and a slot for acceptance. Both views here read the latest engine report through
 * selectors and have defaults for when there is none. The universe on view is kept in the
 * workspace.
 */
import { memo } from 'react';
import { SLOTS, UNIVERSES } from '../../../shared/lighting/show.ts';
import { Column, NumberField, Panel } from '../../kit/index.ts';
import { Slot } from '../../shell/views/slot.tsx';
import { useSignal } from '../../shell/views/use-signal.ts';
import css from './diagnostics.module.css';
import common from './lighting.module.css';
import { RehearsalChecksPanel } from './playback/rehearsal-checks-panel.tsx';
import { useConsole, useDarkUniverses, useOutputNow, useReport, useWorkspace } from './use-desk.ts';

export function DiagnosticsSection() {
  return (
    <div className={css.diagnostics}>
      <Column gap={8}>
        <Slot name="lighting-acceptance" />
        <EngineFigures />
      </Column>
      <Column gap={8}>
        <RehearsalChecksPanel />
        <UniverseView />
      </Column>
    </div>
  );
}

/**
 * A missing figure reads `-- ms`, because `?.` skips `toFixed`; 3.14159 reads `3.1 ms`.
 */
const inMs = (ms: number | undefined): string => `${ms?.toFixed(1) ?? '--'} ms`;

function EngineFigures() {
  const kind = useSignal(useConsole().engine.kind);
  const telemetry = useReport((report) => report?.telemetry);
  const isOn = useOutputNow('isOn');
  const dark = useDarkUniverses();
  // The keys are the labels, drawn in the order written here. Spreading a falsy `dark` adds
  // nothing, so the last row appears only when there is something to tell.
  const figures = {
    Engine: kind === 'companion' ? 'Local companion worker' : 'Browser worker / simulation only',
    'Target cadence': '40 Hz',
    'Latest interval': inMs(telemetry?.intervalMs),
    'Missed deadlines': telemetry?.missed ?? 0,
    'Maximum lateness': inMs(telemetry?.maximumLateMs),
    'Frames evaluated': telemetry?.frames ?? 0,
    Hardware: isOn ? 'DMX output on / unverified' : 'Not connected / unverified',
    ...(dark && { 'Universes without a way out': dark }),
  };
  return (
    <Panel title="Engine figures" style={{ flex: '1 0 auto' }}>
      <dl className={css.figures}>
        {Object.entries(figures).map(([label, value]) => (
          <div key={label}>
            <dt>{label}</dt>
            <dd>{value}</dd>
          </div>
        ))}
      </dl>
      <p className={common.note}>
        {!isOn && 'Physical output, USB and external timecode authority remain unavailable. '}
        LTC frame and offline PCM demodulation are software-tested, but no live audio device is connected. GDTF import
        supports only safe continuous channels; MIDI notes/CC use explicitly enabled browser input.
      </p>
    </Panel>
  );
}

const slotNumbers = Array.from({ length: SLOTS }, (_, index) => index + 1);

/**
 * Universes are looked up by their own number, while slots count from 1 and the bytes from 0: slot
 * 1 shows `bytes[0]` and slot 512 shows `bytes[511]`. Without a report each slot shows 0. The
 * typed universe is rounded, as a fraction such as 2.6 would find no entry; it becomes 3.
 */
function UniverseView() {
  const desk = useConsole();
  const universe = useWorkspace('universe');
  const bytes = useReport((report) => report?.universes[universe]);
  const chooser = (
    <NumberField
      aria-label="Universe"
      min={1}
      max={UNIVERSES}
      value={universe}
      style={{ width: 64 }}
      onValue={(typed) => desk.setWorkspace({ universe: Math.round(typed) })}
    />
  );
  return (
    <Panel title={`Universe ${universe} / 512 slots`} tools={chooser} style={{ flex: '1 0 auto' }}>
      <ol className={css.slots}>
        {slotNumbers.map((slot) => (
          <SlotCell key={slot} slot={slot} value={bytes?.[slot - 1] ?? 0} />
        ))}
      </ol>
    </Panel>
  );
}

/**
 * Both props are plain numbers, so `memo` skips the cells whose value didn't change when a new
 * report arrives. The value also sets the height of the background: 128 of 255 gives about 50%.
 */
const SlotCell = memo(({ slot, value }: { readonly slot: number; readonly value: number }) => (
  <li title={`Slot ${slot}: ${value}`} data-lit={value > 0} style={{ backgroundSize: `100% ${(value / 255) * 100}%` }}>
    <small>{slot}</small>
    {value}
  </li>
));
