/*
 * Offers a new version of the app and takes the operator through download and installation.
 * Replies of the desktop host pass through ask into one state, from which the strip is drawn;
 * useChecks sets off the regular looks and the checks an operator asks for. What the host doesn't
 * know is kept beside it: whether somebody asked, which version was put off, and whether an
 * installation is running or has failed.
 */
import { useState } from 'react';
import type { UpdateState } from '../../../shared/app-update.ts';
import type { DesktopBridge } from '../../../shared/bridge.ts';
import { keep } from '../../../shared/keep.ts';
import { Button } from '../../kit/index.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import { NoticeStrip } from './notice-strip.tsx';
import { useChecks } from './use-checks.ts';

const LABEL = 'Corvellan app update';

export function AppUpdateNotice({ updates }: Pick<DesktopBridge, 'updates'>) {
  const [state, setState] = useState<UpdateState>();
  const [asked, setAsked] = useState(false);
  // Holds a version, not a yes or no, so that putting off 1.1.0 doesn't silence 1.2.0.
  const [putOff, setPutOff] = useState<string>();
  const [installing, setInstalling] = useState(false);
  const [failure, setFailure] = useState('');

  async function ask(op: 'status' | 'check' | 'download'): Promise<UpdateState> {
    const reply = await updates({ op });
    setState((before) => keep(before, reply));
    // Returned as well as stored, since a caller's own state variable stays the old one until the
    // next render.
    return reply;
  }

  useChecks({
    look: () => void ask('status').catch(() => {}),
    check(byOperator) {
      if (byOperator) {
        // Asking for a check takes back an earlier Later, even for the same version.
        setPutOff(undefined);
        setAsked(true);
        // Only an idle phase gives way to checking; a download that is running or ready stays
        // visible.
        setState((before) => (before?.phase === 'idle' ? { ...before, phase: 'checking' } : before));
      }
      ask('check').catch(() => {});
    },
    event: 'corvellan-update-check',
    firstMs: 6000,
    everyHours: 6,
  });

  async function update(): Promise<void> {
    setFailure('');
    try {
      // An update that is ready skips the download. Otherwise the reply has to say ready, or
      // nothing is installed.
      if (state?.phase !== 'ready' && (await ask('download')).phase !== 'ready') return;
      // Set back only on failure, so the buttons stay off while the app goes on to restart.
      setInstalling(true);
      await updates({ op: 'install' });
    } catch (problem) {
      setInstalling(false);
      setFailure(sentenceOf(problem, 'Update could not start. Please try again.'));
    }
  }

  // An available update shows unless that very version was put off. Without one, the strip appears
  // only for an operator who asked, and Close ends that.
  if (!state || (state.available ? putOff === state.latest : !asked)) return null;
  const failed = state.phase === 'error';
  if (!state.available) {
    const outcome = state.message || 'You have the latest available version.';
    const line = state.phase === 'checking' ? 'Checking for updates…' : outcome;
    return (
      <NoticeStrip label={LABEL} heading="Corvellan app updates" line={line} failed={failed}>
        <Button onClick={() => setAsked(false)}>Close</Button>
      </NoticeStrip>
    );
  }

  const busy = installing || state.phase === 'downloading';
  return (
    <NoticeStrip
      label={LABEL}
      heading={`Corvellan ${state.latest} is available`}
      line={installing ? 'Saving your work and preparing to restart…' : offer(state, failure)}
      failed={!busy && (failed || failure !== '')}
    >
      {state.automatic && (
        <Button tone="primary" disabled={busy} onClick={() => void update()}>
          {state.phase === 'ready' ? 'Install and restart' : 'Update Corvellan'}
        </Button>
      )}
      {state.link && (
        <a href={state.link} download>
          Download Mac update
        </a>
      )}
      <Button tone="quiet" disabled={busy} onClick={() => setPutOff(state.latest)}>
        Later
      </Button>
    </NoticeStrip>
  );
}

function offer({ phase, progress, message, automatic }: UpdateState, failure: string): string {
  // Progress goes before a failure or message, which would otherwise hide it.
  if (phase === 'downloading') return `Downloading update · ${progress}%`;
  const how = automatic
    ? 'Update here. Corvellan will save your project, install the update and reopen.'
    : 'Save your project, quit Corvellan and install the new version.';
  // A failure met here outranks the host's message, and the general advice fills in when both are
  // empty.
  return failure || message || how;
}
