/*
 * Draws the companion's optional inputs from its last reported status and sends changes back as
 * settings. The checkboxes show what the companion reports, not what was clicked, so a tick
 * appears once a new status carries it. The timecode part adds a rehearsal that compares the
 * incoming clock with the composition's playhead; its offset and switch are local and are not sent
 * to the companion.
 */
import { useState } from 'react';
import type { ArtTimecodeStatus } from '../../../../shared/lighting/companion-status.ts';
import { previewTimecodeMapping } from '../../../../shared/lighting/timecode.ts';
import { playheadAt } from '../../../compositor/model/timeline.ts';
import { Button, CheckBox, Group, Notice, NumberField, Row, Switch } from '../../../kit/index.ts';
import { useSelected } from '../../../shell/views/use-shell.ts';
import { useSignal } from '../../../shell/views/use-signal.ts';
import { type OscChoice, oscOrders } from '../../engine/companion-link.ts';
import common from '../lighting.module.css';
import { useConsole } from '../use-desk.ts';
import css from './connections.module.css';
import type { DmxSettings } from './use-dmx-settings.ts';

/** What programs of this computer say to the companion: OSC, Art-Net nodes and timecode. */
export function AdvancedInputs({ settings: { applyDmxSetting } }: { readonly settings: DmxSettings }) {
  const { link } = useConsole();
  const status = useSignal(link.status);
  // Comes after the hooks, which React must call in the same order at every render.
  if (!status) return null;
  // The two checkboxes share one setting with three choices. Ticking commands moves from 'monitor'
  // to 'obey', unticking them goes back to 'monitor', and unticking the monitor goes to 'off' from
  // either. The callback records the choice on the link.
  const chooseOsc = (choice: OscChoice) => applyDmxSetting('/osc', oscOrders[choice], () => link.rememberOsc(choice));
  // The defaults keep the checkboxes controlled when a status lacks these fields. A missing
  // artTimecode has a meaning of its own, that nothing has arrived yet, while artnetNodes must be
  // an array because its length is read below.
  const { oscEnabled = false, oscApply = false, artTimecodeEnabled = false, artTimecode, artnetNodes } = status;
  return (
    <Group title="Inputs">
      <Row wrap gap={16}>
        <CheckBox
          label="Monitor local OSC input"
          checked={oscEnabled}
          onChange={({ target }) => chooseOsc(target.checked ? 'monitor' : 'off')}
        />
        <CheckBox
          label="Allow OSC lighting commands"
          checked={oscApply}
          disabled={!oscEnabled}
          onChange={({ target }) => chooseOsc(target.checked ? 'obey' : 'monitor')}
        />
      </Row>
      {oscEnabled && (
        <p className={common.note}>
          Everybody with a login on this computer can send OSC, and is obeyed once commands are allowed.
        </p>
      )}
      {oscEnabled && (
        <p className={css.words}>
          OSC 127.0.0.1:{status.oscPort} / {oscApply ? 'lighting commands enabled' : 'monitor only'} / accepted{' '}
          {status.oscAccepted} / rejected {status.oscRejected} / last {status.oscLast?.type ?? 'none'}
        </p>
      )}
      {status.oscError && <Notice tone="error">{status.oscError}</Notice>}

      <Row wrap>
        <Button
          disabled={status.artnetDiscoveryBusy}
          onClick={() => applyDmxSetting('/artnet-discover', { confirmLoopback: true })}
        >
          {status.artnetDiscoveryBusy ? 'Scanning loopback…' : 'Scan loopback Art-Net nodes'}
        </Button>
        <span className={common.note}>{artnetNodes.length} nodes found</span>
      </Row>
      {artnetNodes.length > 0 && (
        <ul className={css.lines}>
          {artnetNodes.map((node) => (
            <li key={JSON.stringify(node)}>
              {node.shortName || 'Unnamed Art-Net node'}
              <span className={common.note}>
                {node.ip}:{node.port} / firmware {node.version} / outputs {node.outputs.join(', ') || 'none reported'}
              </span>
            </li>
          ))}
        </ul>
      )}
      {status.artnetDiscoveryError && (
        <Notice tone="warn">Art-Net discovery unavailable: {status.artnetDiscoveryError}</Notice>
      )}

      <CheckBox
        label="Monitor loopback ArtTimeCode"
        checked={artTimecodeEnabled}
        onChange={({ target }) => applyDmxSetting('/arttimecode', { enabled: target.checked })}
      />
      {artTimecodeEnabled && (
        <>
          <p className={css.words}>
            {artTimecode ? timecodeLine(artTimecode) : `Waiting for ArtTimeCode on 127.0.0.1:${status.artTimecodePort}`}
          </p>
          <MappingRehearsal timecode={artTimecode} />
        </>
      )}
      {status.artTimecodeError && <Notice tone="warn">ArtTimeCode input unavailable: {status.artTimecodeError}</Notice>}
    </Group>
  );
}

function timecodeLine({ hours, minutes, seconds, frames, drop, exact, locked }: ArtTimecodeStatus): string {
  // Semicolons mark drop-frame time: 1, 2, 3, 4 becomes 01;02;03;04 with drop and 01:02:03:04
  // without.
  const label = [hours, minutes, seconds, frames].map((part) => String(part).padStart(2, '0')).join(drop ? ';' : ':');
  // The exact rate is printed only for non-drop time, as in '01:02:03:04 / 25 fps / locked'.
  return `${label} / ${drop ? '29.97 DF' : `${exact} fps`} / ${locked ? 'locked' : 'signal lost (held)'}`;
}

/**
 * In seconds. It limits the offset in both directions and caps the playhead.
 */
const DAY = 86_400;

/** Drawn anew with every status, which is clock enough for it. */
function MappingRehearsal({ timecode }: { readonly timecode: ArtTimecodeStatus | undefined }) {
  // Switch and offset live only as long as this component: turning the timecode monitor off
  // unmounts it, and they start again at off and 0.
  const [previewing, setPreviewing] = useState(false);
  const [offset, setOffset] = useState(0);
  // The clock is read during the render, so this time stands still between renders. A playhead of
  // 90,000 seconds would count as 86,400.
  const mediaTime = Math.min(
    DAY,
    playheadAt(
      useSelected(({ compositor }) => compositor),
      Date.now(),
    ),
  );
  // No timecode at all is 'idle', which differs from 'lost', where a last label is still held.
  const lock = timecode ? (timecode.locked ? 'locked' : 'lost') : 'idle';
  const preview = previewTimecodeMapping(previewing, timecode?.position, lock, offset, mediaTime);
  // Optional chaining keeps a missing target undefined instead of turning it into text, and the
  // paragraph below relies on that to show the reason. A target of 12.5 becomes '12.500'.
  const [target, composition, delta] = [preview.target, mediaTime, preview.delta].map((time) => time?.toFixed(3));
  return (
    <Group title="ArtTimeCode composition mapping rehearsal">
      <Row wrap gap={16} style={{ alignItems: 'end' }}>
        <NumberField label="Offset (seconds)" min={-DAY} max={DAY} step={0.001} value={offset} onValue={setOffset} />
        <Switch label="Preview mapping only" checked={previewing} onChange={(e) => setPreviewing(e.target.checked)} />
      </Row>
      <p className={css.words}>
        {target === undefined
          ? preview.reason
          : `${preview.state}: target ${target}s / composition ${composition}s / delta ${delta}s`}
        {preview.jump && ' / LARGE JUMP'}
      </p>
      <p className={common.note}>
        This rehearsal compares clocks only. It cannot seek media, follow the lighting timeline, trigger cues, send
        engine commands or arm output.
      </p>
    </Group>
  );
}
