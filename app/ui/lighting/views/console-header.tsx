/*
 * Draws the console's top and bottom bars. Neither holds state of its own: they read the desk
 * through hooks and hand the operator's actions back to it. While the saved show can't be read,
 * `recoveryNeeded` disables the engine switch and Save, offers the two ways to recover and
 * replaces the autosave text. Export and Import stay enabled meanwhile.
 */
import { Badge, Button, FileButton, NameField, Notice, Row, StatusLine, Switch } from '../../kit/index.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { exportShow, importShow } from '../engine/patch-edits.ts';
import { LONGEST_NAME } from '../model/show-edits.ts';
import css from './lighting.module.css';
import { useConsole, useDesk, useOutputNow, useWorkspace } from './use-desk.ts';

/**
 * Keyed by the values of `engine.kind`. A new kind needs an entry here, or its badge has no text.
 */
const engineBadges = { off: 'DISABLED', simulation: 'SIMULATION RUNNING', companion: 'LOCAL ENGINE RUNNING' };

export function ConsoleHeader() {
  const desk = useConsole();
  const kind = useSignal(desk.engine.kind);
  const recoveryNeeded = useDesk(({ recoveryNeeded }) => recoveryNeeded);
  // The output choice reaches the desk before the engine is started. Switching off makes no
  // further engine call here: `chooseOutput(false)` is followed by the report alone.
  const switchEngine = (on: boolean) => {
    desk.chooseOutput(on);
    if (on) desk.startEngine();
    else desk.report('Lighting engine stopped / physical output off');
  };
  return (
    <>
      <header className={css.header}>
        <h2 className={css.title}>Lighting Control</h2>
        <Switch
          data-midi-block
          label="Lighting engine / Output On when ready"
          checked={kind !== 'off'}
          disabled={recoveryNeeded}
          onChange={({ target }) => switchEngine(target.checked)}
        />
        <div className={css.badges}>
          <OutputBadge />
          <Badge tone={kind === 'off' ? 'plain' : 'ready'}>{engineBadges[kind]}</Badge>
        </div>
        <Switch
          label="Advanced"
          checked={useWorkspace('advanced')}
          onChange={({ target }) => desk.setWorkspace({ advanced: target.checked })}
        />
      </header>
      {recoveryNeeded && (
        <Notice
          tone="error"
          action={
            <Row>
              <Button onClick={() => void desk.recoverSavedCopy()}>Recover previous saved copy</Button>
              <Button onClick={() => void desk.startNewShow()}>Start new show / preserve damaged copy</Button>
            </Row>
          }
        >
          The saved show can’t be read. Export hands it out as it is.
        </Notice>
      )}
    </>
  );
}

/**
 * Subscribes to the output's state by itself, so the header needn't read it.
 */
const OutputBadge = () => <Badge tone={useOutputNow('tone')}>{useOutputNow('text').toUpperCase()}</Badge>;

export function ConsoleFooter() {
  const desk = useConsole();
  // The status text is read here for the tooltip, which gives it in full; `StatusLine` gets the
  // signal itself.
  const [{ text }, autosaved] = [useSignal(desk.status), useSignal(desk.autosave.text)];
  const recoveryNeeded = useDesk(({ recoveryNeeded }) => recoveryNeeded);
  return (
    <footer className={css.footer}>
      <div className={css.status} title={text}>
        <StatusLine of={desk.status} />
        <small>{recoveryNeeded ? 'Saved data preserved / autosave paused until recovery' : autosaved}</small>
      </div>
      <ShowBar />
    </footer>
  );
}

/**
 * Some hooks are called inside the buttons' props. They run on each render in the same order, so a
 * button drawn under a condition would need its hook moved above the return. The name's `onDone`
 * reads `desk.show` when it runs, so the new name is laid over the show as it is then, not as it
 * was last drawn.
 */
function ShowBar() {
  const desk = useConsole();
  const name = useDesk(({ show }) => show.name);
  return (
    <Row role="group" aria-label="Lighting show actions" data-context-actions style={{ flex: 'none' }}>
      <NameField
        aria-label="Lighting show name"
        maxLength={LONGEST_NAME}
        value={name}
        style={{ width: 190 }}
        onDone={(typed) => desk.commitShow({ ...desk.show, name: typed })}
      />
      <Button disabled={useDesk(({ recoveryNeeded }) => recoveryNeeded)} onClick={() => void desk.save()}>
        Save
      </Button>
      <Button onClick={() => exportShow(desk)}>Export</Button>
      <FileButton accept=".json,application/json" onFile={(file) => void importShow(desk, file)}>
        Import
      </FileButton>
      <Button
        title="Undo the last change of the show  Ctrl+Z"
        disabled={useDesk(({ undoStack }) => undoStack.length === 0)}
        onClick={desk.undoShow}
      >
        Undo
      </Button>
      <Button
        title="Redo  Ctrl+Y"
        disabled={useDesk(({ redoStack }) => redoStack.length === 0)}
        onClick={desk.redoShow}
      >
        Redo
      </Button>
    </Row>
  );
}
