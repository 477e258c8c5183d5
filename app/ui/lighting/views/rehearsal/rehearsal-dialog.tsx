/*
 * Lets the selected cue be linked to a lighting scene and tried out on simulated stages. The cue
 * and the desk's show feed a preflight, which decides whether GO and Save can be pressed. GO hands
 * both to a Rehearsal that belongs to this dialog, and its state signal brings back the output,
 * the look, the progress and the log. The middle column previews what comes next, the right one
 * what the rehearsal has put out. A later change of cue or show is told to the rehearsal, and
 * unmounting the dialog closes it.
 */
import { useEffect, useMemo, useRef, useState } from 'react';
import { sceneLook } from '../../../../shared/lighting/looks.ts';
import { newLightingShow } from '../../../../shared/lighting/show.ts';
import { asRecord } from '../../../../shared/record.ts';
import { refuseUnless } from '../../../../shared/refusal.ts';
import { Badge, Button, Choice, Column, Dialog, Disclosure, Row, StatusLine } from '../../../kit/index.ts';
import type { ProgramState } from '../../../program/model/program-state.ts';
import { Stage } from '../../../program/stage/stage.tsx';
import { projectFileMenu } from '../../../project/engine/project-file-menu.ts';
import { activeCues, selectedCue } from '../../../queue/model/playlists.ts';
import { patchSelectedCue } from '../../../queue/operations/cues.ts';
import { useEngine } from '../../../shell/views/use-engine.ts';
import { useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { useSignal } from '../../../shell/views/use-signal.ts';
import { useStatus } from '../../../shell/views/use-status.ts';
import { Rehearsal } from '../../engine/rehearsal.ts';
import { type RehearsalPreflightResult, rehearsalPreflight } from '../../model/rehearsal/preflight.ts';
import type { RehearsalEvent } from '../../model/rehearsal/rehearsal-engine.ts';
import { rehearsalPresentation, selectRehearsalCue } from '../../operations/rehearsal.ts';
import common from '../lighting.module.css';
import { useDesk } from '../use-desk.ts';
import { CueLinkFields } from './cue-link-fields.tsx';
import css from './rehearsal.module.css';
import { RehearsalStage } from './rehearsal-stage.tsx';

/**
 * Made once, so the fallback keeps its identity between renders and memos that depend on its
 * fixtures hold.
 */
const noShow = newLightingShow();

const NOT_SAVED = 'Project not saved / existing data preserved';

export default function RehearsalDialog({ onClose }: { readonly onClose: () => void }) {
  const shell = useShell();
  const cue = useSelected(({ queue }) => selectedCue(queue));
  const cues = useSelected(({ queue }) => activeCues(queue));
  const presentation = useSelected(rehearsalPresentation);
  // A desk that needs recovery counts as having no show: the preflight gets undefined and the
  // scene list is empty.
  const show = useDesk((desk) => (desk.recoveryNeeded ? undefined : desk.show));
  const preflight = useMemo(
    () =>
      rehearsalPreflight(
        cue,
        show,
        cues.map(({ id }) => id),
      ),
    [cue, show, cues],
  );
  // Wanted for its identity alone: the object is new just when the cue or the show is, and that is
  // what `useChanges` compares.
  const subject = useMemo(() => ({ cue, show }), [cue, show]);
  const rehearsal = useRehearsal();
  // The `revision` seen in this render goes back with GO, so the call carries the state that was
  // on screen when the button was pressed.
  const { view, log, canUndo, output, revision } = useSignal(rehearsal.state);
  const project = useEngine(projectFileMenu);
  const saved = useStatus();
  const { isBusy: isSaving } = useSignal(saved);
  const save = () =>
    saved.attempt(async () => {
      // Turns a falsy answer from the save into a refusal; otherwise the success text below would
      // be reported for a project that was not written.
      refuseUnless(await project.save(), NOT_SAVED);
      return 'Project saved on this computer / cue links included';
    }, NOT_SAVED);
  // The save message goes too, for it spoke of the cue and show as they were before the change.
  useChanges(subject, () => {
    rehearsal.changed();
    saved.say('');
  });

  const isRunning = view.status === 'running';
  // An invalid show is replaced just like an absent one, so the stages and the scene search below
  // work on an empty show rather than on bad data.
  const nextShow = (preflight.showValid && show) || noShow;
  // `serviceCue` is unchecked data, hence `asRecord`. With no link, or an id the show does not
  // hold, this is undefined and the Next stage shows the look the rehearsal stands at.
  const scene = nextShow.scenes.find(({ id }) => id === asRecord(cue.serviceCue).lightingSceneId);
  // Two status lines, because the rehearsal and the project save report on their own and neither
  // should overwrite the other.
  const footer = (
    <Column grow>
      <Row>
        <Button
          size="large"
          tone="primary"
          disabled={preflight.blocked || isRunning}
          onClick={() => show && rehearsal.go(cue, show, presentation, revision)}
        >
          GO · Rehearse
        </Button>
        <Button disabled={!isRunning} onClick={() => rehearsal.stop()}>
          Stop
        </Button>
        <Button disabled={!canUndo} onClick={() => rehearsal.undo()}>
          Undo rehearsal
        </Button>
        <progress aria-label="Rehearsal fade progress" className={css.progress} value={view.progress} />
        <Button
          title="Save this project and its cue links on this computer"
          disabled={!preflight.canSave}
          busy={isSaving}
          onClick={save}
        >
          Save project
        </Button>
      </Row>
      <Row style={{ justifyContent: 'space-between' }}>
        <StatusLine of={rehearsal.status} />
        <StatusLine of={saved} />
      </Row>
    </Column>
  );
  const title = (
    <Row gap={12}>
      Rehearsal <Badge>Simulation only</Badge>
    </Row>
  );

  // Edits in the left column go to the shell and come back as a new cue, which runs the preflight
  // again and tells the rehearsal. The Next stage uses the linked scene's look, while the output
  // stage follows `view` alone, so choosing another scene does not relight it directly.
  return (
    <Dialog
      open
      overline="Service cues"
      title={title}
      label="Rehearsal"
      closeLabel="Close rehearsal"
      width={1180}
      actions={footer}
      onClose={onClose}
    >
      <div className={css.rehearsal}>
        <Column>
          <Choice
            label="Presentation cue"
            aria-label="Rehearsal presentation cue"
            of={cues.map(({ id, title }) => [id, title] as const)}
            value={cue.id}
            missing={cue.title}
            onValue={(id) => shell.run(selectRehearsalCue, id)}
          />
          <CueLinkFields
            link={cue.serviceCue}
            scenes={show?.scenes ?? []}
            onChange={(serviceCue) => shell.run(patchSelectedCue, { serviceCue })}
          />
          <Preflight result={preflight} />
        </Column>
        <Column>
          <h3>Next · {cue.title}</h3>
          <Screen program={cue.composition ? undefined : presentation} surface="rehearsal-next" />
          <RehearsalStage show={nextShow} look={scene ? sceneLook(nextShow, scene.id) : view.look} />
        </Column>
        <Column>
          <h3>Rehearsal output</h3>
          <Screen program={output} surface="rehearsal-output" otherwise="No cue rehearsed" />
          {/* Before the first GO the engine has no show yet, and the rig stands dark. */}
          <RehearsalStage show={view.cueId === undefined ? nextShow : view.show} look={view.look} />
          <Events log={log} />
        </Column>
      </div>
    </Dialog>
  );
}

/** Tells of every other `subject` than the first. */
function useChanges(subject: object, tell: () => void): void {
  const seen = useRef(subject);
  // Runs after each render, without a dependency list, so it calls the `tell` of that very render.
  // The ref starts with the first subject, which therefore passes in silence; storing the new one
  // afterwards makes each change tell once.
  useEffect(() => {
    if (seen.current !== subject) tell();
    seen.current = subject;
  });
}

/**
 * The state initialiser makes a single Rehearsal for as long as the dialog is mounted, and the
 * cleanup closes it. Building it in the render body would lose the log and undo on each render.
 */
function useRehearsal(): Rehearsal {
  const [rehearsal] = useState(() => new Rehearsal());
  useEffect(() => () => rehearsal.close(), [rehearsal]);
  return rehearsal;
}

type ScreenProps = {
  readonly program: ProgramState | undefined;
  readonly surface: string;
  /**
   * Shown in place of a missing program; when absent, the frame stays empty.
   */
  readonly otherwise?: string;
};

function Screen({ program, surface, otherwise }: ScreenProps) {
  return (
    <section aria-label="Rehearsal presentation" className={css.screen}>
      {program ? <Stage program={program} surface={surface} /> : <p className={css.nothing}>{otherwise}</p>}
    </section>
  );
}

/**
 * One badge for each status a check can have. Warning and blocked share a tone, so the word alone
 * tells them apart.
 */
const badges = {
  passed: <Badge tone="ready">Passed</Badge>,
  warning: <Badge tone="warn">Warning</Badge>,
  blocked: <Badge tone="warn">Blocked</Badge>,
  'not-checked': <Badge>Not checked</Badge>,
};

/**
 * Blocked outranks partial: with both set, the heading reads "Preflight Blocked", and
 * "Presentation only" appears only for a partial result that may still run.
 */
function Preflight({ result: { checks, blocked, partial } }: { readonly result: RehearsalPreflightResult }) {
  const unblocked = partial ? 'Presentation only' : 'Ready for rehearsal';
  return (
    <section aria-label="Rehearsal preflight">
      <h3 style={{ paddingBlock: 6 }}>Preflight {blocked ? 'Blocked' : unblocked}</h3>
      <ul className={css.checks}>
        {checks.map(({ id, label, status, message }) => (
          <li key={id}>
            {label}
            {badges[status]}
            <p>{message}</p>
          </li>
        ))}
      </ul>
    </section>
  );
}

/**
 * Keyed by sequence number, since the same cue can turn up many times. An event without a cue
 * reads "None", and 1499.6 ms is shown as 1500 ms.
 */
function Events({ log }: { readonly log: readonly RehearsalEvent[] }) {
  return (
    <Disclosure title={`Rehearsal events (${log.length})`}>
      <ol className={common.note}>
        {log.map(({ sequence, cueId = 'None', outcome, elapsedMs }) => (
          <li key={sequence}>
            {cueId} · {outcome} · {Math.round(elapsedMs)} ms
          </li>
        ))}
      </ol>
    </Disclosure>
  );
}
