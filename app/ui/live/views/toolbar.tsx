/*
 * Holds Preview and Program side by side with the controls that put content on air and step
 * through it. `PreviewProgramToolbar` gives a dock its tools, the monitors and the transport, and
 * keeps the dock's pin in the workspace state. `Transport` works on two cues at once: the selected
 * one and the live one, with TAKE between their buttons. `Steps` picks the buttons that fit a
 * cue's type, and `Press` gives a button its title, key sign and command mapping.
 */
import { Monitor, MonitorOff } from 'lucide-react';
import type { ReactNode } from 'react';
import type { CommandId } from '../../control/model/commands.ts';
import { controlMappingProps } from '../../control/model/control-mapping.ts';
import { keySign } from '../../control/model/default-keys.ts';
import { Button, Icon, Row } from '../../kit/index.ts';
import { names } from '../../kit/names.ts';
import { scripture } from '../../library/engine/scripture.ts';
import { outputWindows } from '../../outputs/engine/output-windows.ts';
import { isProgramShown } from '../../outputs/model/program-shown.ts';
import { programState } from '../../program/model/derived.ts';
import { toggleBlackout, toggleGraphicsCleared, toggleStreamClean } from '../../program/operations/overrides.ts';
import { takeSelected } from '../../program/operations/take.ts';
import { MasterButtons } from '../../program/views/color/master-buttons.tsx';
import { MonitorDock } from '../../program/views/monitor-dock.tsx';
import { MonitorFrame } from '../../program/views/monitor-frame.tsx';
import { OutputPreview } from '../../program/views/output-preview.tsx';
import type { CueType } from '../../queue/model/cue.ts';
import { selectedCue } from '../../queue/model/playlists.ts';
import { pageLyrics, pageProgram } from '../../queue/operations/lyrics.ts';
import { stepCue } from '../../queue/operations/select-cue.ts';
import { pinMonitors } from '../../shell/operations/workspace.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useRun, useSelected, useShell } from '../../shell/views/use-shell.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { PreviewMonitor } from './preview-monitor.tsx';
import css from './toolbar.module.css';

/** The operator's place for the one step that counts: what Preview shows goes to the audience. */
export function PreviewProgramToolbar() {
  const shell = useShell();
  // The pin makes a round: `onPinChange` runs `pinMonitors`, and the result comes back here from
  // the state.
  const pinned = useSelected((state) => state.workspace.monitorDockPinned);
  return (
    <MonitorDock
      pinned={pinned}
      onPinChange={(next) => shell.run(pinMonitors, next)}
      minimumHeight={320}
      tools={
        <Row grow wrap>
          <MasterButtons />
          <Row grow />
          <CleanStreamSign />
          <SendProgram />
        </Row>
      }
    >
      <Monitors />
      <Transport />
    </MonitorDock>
  );
}

/** At the desk "LIVE" stands over the picture even while no projector has it: here it shows. */
function SendProgram() {
  const outputs = useEngine(outputWindows);
  const channels = useSelected((state) => state.outputs.channels);
  // Worked out from the open windows together with the channels. It changes the title, the icon
  // and its style; the button itself can be pressed in either case.
  const isShown = isProgramShown(useSignal(outputs.open), channels);
  return (
    <Button
      title={isShown ? 'Puts Program on its display' : 'No window shows Program. This puts it on its display'}
      onClick={() => void outputs.openProgramWindow()}
    >
      <span className={names(css.sent, !isShown && css.unsent)}>
        <Icon of={isShown ? Monitor : MonitorOff} />
      </span>
      Send Program
    </Button>
  );
}

/** One key turns it on, no TAKE turns it off, and its switch is in a panel that is hidden at first. */
function CleanStreamSign() {
  const clean = useSelected((state) => state.program.streamClean);
  // Stands before the early return because hooks must run in the same order on every render,
  // whether the sign is shown or not.
  const end = useRun(toggleStreamClean);
  if (!clean) return null;
  return (
    <Button tone="mute" pressed title={`Show the words on air again  ${keySign('stream-clean')}`} onClick={end}>
      Clean stream: words hidden
    </Button>
  );
}

function Monitors() {
  // Handed to `OutputPreview` as a prop, while `PreviewMonitor` is given nothing and has to find
  // its own content.
  const program = useSelected(programState);
  return (
    <div className={css.monitors}>
      <MonitorFrame>
        <PreviewMonitor />
      </MonitorFrame>
      <MonitorFrame>
        <OutputPreview title="Program" program={program} live />
      </MonitorFrame>
    </div>
  );
}

/**
 * Both sets of step buttons are built on each render, and `Steps` leaves one of them out. The
 * `useRun` calls inside the markup therefore run whatever the cue types are, as hooks must.
 */
function Transport() {
  // May differ from the type on Program: with scripture selected and a song on air, the Preview
  // side shows the VERSE buttons and the audience side the LIVE buttons for lyric lines.
  const previewType = useSelected((state) => selectedCue(state.queue).type);
  const programType = useSelected((state) => state.program.liveCue.type);
  // One engine serves both sides; the last argument, 'selected' or 'live', tells it which of them
  // to step.
  const verses = useEngine(scripture);
  const blackout = useSelected((state) => state.program.blackout);
  const cleared = useSelected((state) => state.program.graphicsCleared);
  return (
    <div className={css.transport}>
      <Steps
        type={previewType}
        verses={
          <>
            <Press name="Previous Bible verse" keys="←" onClick={() => void verses.stepScriptureVerse(-1, 'selected')}>
              VERSE -
            </Press>
            <Press name="Next Bible verse" keys="→" onClick={() => void verses.stepScriptureVerse(1, 'selected')}>
              VERSE +
            </Press>
          </>
        }
      >
        <Press
          name="Previous preview lyric lines"
          command="previous-preview-lines"
          keys="←"
          onClick={useRun(pageLyrics, -1, 'selected')}
        >
          LINES -
        </Press>
        <Press
          name="Next preview lyric lines"
          command="next-preview-lines"
          keys="→"
          onClick={useRun(pageLyrics, 1, 'selected')}
        >
          LINES +
        </Press>
      </Steps>
      <Row gap={12}>
        <Press name="Go previous cue" command="previous-cue" onClick={useRun(stepCue, -1)}>
          PREV
        </Press>
        <Button
          {...controlMappingProps('take-live', `Put Preview on Program  ${keySign('take-live')}`)}
          tone="take"
          size="large"
          onClick={useRun(takeSelected)}
        >
          TAKE
        </Button>
        <Press name="Go next cue" command="next-cue" onClick={useRun(stepCue, 1)}>
          NEXT
        </Press>
      </Row>
      <div className={css.audience}>
        <Steps
          type={programType}
          verses={
            <>
              <Press name="Previous live Bible verse" onClick={() => void verses.stepScriptureVerse(-1, 'live')}>
                LIVE -
              </Press>
              <Press name="Next live Bible verse" onClick={() => void verses.stepScriptureVerse(1, 'live')}>
                LIVE +
              </Press>
            </>
          }
        >
          <Press name="Previous live lyric lines" command="previous-lines" onClick={useRun(pageProgram, -1)}>
            LIVE -
          </Press>
          <Press name="Next live lyric lines" command="next-lines" onClick={useRun(pageProgram, 1)}>
            LIVE +
          </Press>
        </Steps>
        <Row>
          <Press name="Fade to black" command="blackout" pressed={blackout} onClick={useRun(toggleBlackout)}>
            FTB
          </Press>
          <Press name="Clear screen" command="clear-graphics" pressed={cleared} onClick={useRun(toggleGraphicsCleared)}>
            CLR
          </Press>
        </Row>
      </div>
    </div>
  );
}

/**
 * `children` holds the lyric buttons and `verses` the scripture ones; a caller passes both,
 * whichever is shown.
 */
type StepsProps = { readonly type: CueType; readonly verses: ReactNode; readonly children: ReactNode };

/** Steps through a song, or `verses` through scripture. Their place stays free, so that no other button moves under the hand. */
function Steps({ type, verses, children }: StepsProps) {
  // Scripture takes the place of the lyric buttons outright, with no hidden copy left beside it.
  if (type === 'bible') return <Row>{verses}</Row>;
  // For a type other than song or scripture the lyric buttons are still laid out but hidden, so
  // they keep their width and take neither clicks nor focus.
  return <Row style={type === 'song' ? undefined : { visibility: 'hidden' }}>{children}</Row>;
}

/**
 * Leaving `pressed` out is not the same as passing false: absent gives the plain tone, while false
 * keeps the mute tone of a switch that is off, as with FTB and CLR.
 */
type PressProps = {
  /** What its short word means. */
  readonly name: string;
  /** The workspace command that does the same. */
  readonly command?: CommandId<'button'>;
  /** The key that does the same. Absent: that of the command. */
  readonly keys?: string;
  /** Given for what keeps the picture from the audience while it is on. */
  readonly pressed?: boolean;
  readonly onClick: () => void;
  readonly children: ReactNode;
};

/**
 * `keys` from the caller wins, even beside a command: the preview line buttons show ← and → and
 * not their command's own sign. Without it the command's sign is used, and with neither it is
 * empty.
 */
function Press({ name, command, keys = command ? keySign(command) : '', pressed, onClick, children }: PressProps) {
  // Two spaces part the name from the key. Trimming takes them off again when there is no key, so
  // 'Next live Bible verse' has no blanks at its end.
  const title = `${name}  ${keys}`.trim();
  return (
    <Button
      {...(command ? controlMappingProps(command, title) : { title })}
      size="large"
      tone={pressed === undefined ? 'plain' : 'mute'}
      pressed={pressed}
      aria-label={name}
      onClick={onClick}
    >
      {children}
    </Button>
  );
}
