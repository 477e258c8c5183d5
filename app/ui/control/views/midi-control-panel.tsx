/*
 * Draws the window in which MIDI is connected, commands are taught and mappings are managed. The
 * connection part reads input names and the last message as signals of the workspace MIDI engine,
 * but the status line and any conflict from the shell's state. Its buttons act on the engines, and
 * the results come back by those same two ways.
 */
import { Button, Row, StatusLine } from '../../kit/index.ts';
import { useEngine, useEngines } from '../../shell/views/use-engine.ts';
import { useSelected } from '../../shell/views/use-shell.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { WindowPanel } from '../../shell/views/window-panel.tsx';
import { connectMidi } from '../engine/connect-midi.ts';
import { workspaceMidi } from '../engine/workspace-midi.ts';
import { FeedbackDrawer } from './feedback-drawer.tsx';
import { KeyboardShortcuts } from './keyboard-shortcuts.tsx';
import { LearnRow } from './learn-row.tsx';
import { WorkspaceMidiMappingsPanel } from './mappings-panel.tsx';
import { MidiConflict } from './midi-conflict.tsx';
import css from './midi-control-panel.module.css';

/** Where controllers and keys are taught. Its own controls can't be: a knob must not choose what is learnt next. */
export function MidiControlPanel() {
  return (
    <WindowPanel
      id="live-midi"
      label="MIDI Control"
      aria-label="MIDI controller mapping"
      overline="MIDI"
      title="Controller Mapping"
      data-midi-block
    >
      <Connection />
      <Mappings />
      <FeedbackDrawer />
      <KeyboardShortcuts />
    </WindowPanel>
  );
}

function Connection() {
  // Connecting takes the whole set of engines, while disconnecting and learning need just the one
  // below.
  const engines = useEngines();
  const midi = useEngine(workspaceMidi);
  // No value and an empty list differ. Without a value the connect button is the primary one; an
  // empty list makes it plain, yet still reads as no inputs connected, because joining it gives an
  // empty text.
  const inputs = useSignal(midi.inputNames);
  const status = useSelected(({ control }) => control.midiStatus);
  return (
    <div className={css.part}>
      <Row>
        <Button tone={inputs ? 'plain' : 'primary'} onClick={() => connectMidi(engines)}>
          Connect MIDI
        </Button>
        <Button onClick={() => midi.disconnectWorkspaceMidi()}>Disconnect MIDI</Button>
      </Row>
      <div>
        <p className={css.inputs} data-connected={Boolean(inputs?.length)}>
          {inputs?.join(', ') || 'No MIDI inputs connected'}
        </p>
        <LastMessage />
      </div>
      <LearnRow by="midi" onLearn={(command) => midi.startMidiLearn(command)} />
      <StatusLine>{status}</StatusLine>
      <MidiConflict />
    </div>
  );
}

/** Apart, since it changes with every step of a fader. */
function LastMessage() {
  return <p className={css.ticker}>{useSignal(useEngine(workspaceMidi).lastMessage)}</p>;
}

/** What was reviewed for one project is not offered to the next. */
function Mappings() {
  // A new key makes React mount the panel afresh, which drops the state it held for the project
  // before.
  return <WorkspaceMidiMappingsPanel key={useSelected(({ project }) => project.selectedProjectId)} />;
}
