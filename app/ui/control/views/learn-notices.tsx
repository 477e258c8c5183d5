import { X } from 'lucide-react';
import { Button, Icon, Row } from '../../kit/index.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useRun, useSelected } from '../../shell/views/use-shell.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import type { State } from '../../state.ts';
import { parameterMidiMapper } from '../engine/parameter-midi-mapper.ts';
import { workspaceMidi } from '../engine/workspace-midi.ts';
import { cancelLearn } from '../operations/learn.ts';
import css from './learn-notices.module.css';
import { MidiConflict } from './midi-conflict.tsx';

const isPanelInSight = ({ workspace }: State): boolean =>
  workspace.active === 'live' &&
  !workspace.adminOpen &&
  ![...workspace.hiddenWindows, ...workspace.minimizedWindows].includes('live-midi');

/** A learn can start from any control's menu, and keeps a key or the whole controller from the service: it is never unseen. */
export function LearnNotices() {
  const asksHere = useSelected((state) => state.control.midiConflict !== null && !isPanelInSight(state));
  return (
    <div className={css.notices} data-midi-block>
      <Listening />
      {asksHere && (
        <div className={css.card}>
          <MidiConflict />
        </div>
      )}
      <MidiMappingStatus />
    </div>
  );
}

/** A slider or list that has the focus would keep the key, or Escape, for itself. A closing menu gives it back first. */
const takeFocus = (card: HTMLElement | null) => queueMicrotask(() => card?.focus());

function Listening() {
  const learning = useSelected(({ control }) => control.learning);
  const status = useSelected(({ control }) =>
    control.learning?.by === 'key' ? control.keyStatus : control.midiStatus,
  );
  const inputs = useSignal(useEngine(workspaceMidi).inputNames);
  const cancel = useRun(cancelLearn);
  if (!learning) return null;
  return (
    <div key={learning.command + learning.by} ref={takeFocus} tabIndex={-1} className={css.card} data-listening>
      <div className={css.words}>
        <p role="status">{status}</p>
        {learning.by === 'midi' && inputs?.length === 0 && <small>No MIDI inputs connected</small>}
      </div>
      <Button title="Cancel  Esc" onClick={cancel}>
        Cancel
      </Button>
    </div>
  );
}

function MidiMappingStatus() {
  const mapper = useEngine(parameterMidiMapper);
  const status = useSignal(mapper.status);
  const isListening = useSignal(mapper.learning) !== undefined;
  if (!status) return null;
  return (
    <fieldset
      ref={isListening ? takeFocus : undefined}
      tabIndex={-1}
      className={css.card}
      aria-label="Parameter MIDI mapping"
      title="Parameter MIDI mapping"
      data-listening={isListening || undefined}
    >
      <div className={css.words}>
        <p role="status">{status}</p>
        <small>
          Parameter mappings are kept for this account on this computer and apply only to the original visible control
          and selection. Those of the lights work while another workspace is in front too.
        </small>
      </div>
      <Row>
        <Button disabled={!isListening} onClick={() => mapper.cancelLearn()}>
          Cancel MIDI learn
        </Button>
        <Button onClick={() => mapper.disconnect()}>Disconnect parameter MIDI</Button>
        <Button icon tone="quiet" aria-label="Close" disabled={isListening} onClick={() => mapper.status.set('')}>
          <Icon of={X} />
        </Button>
      </Row>
    </fieldset>
  );
}
