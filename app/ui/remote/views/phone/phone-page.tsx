/*
 * Draws what a phone shows at each stage of pairing: a notice while it is apart, a form that asks
 * the operator for access, then the controls. The phone's stage signal picks the branch, so the
 * form does no navigation of its own; it calls phone.join, and the page moves on when the stage
 * changes. Once paired, the stage itself becomes the context value that usePaired reads, and
 * usePaired throws without it. From there the link's sight decides between the controls and the
 * notices that stand in for them.
 */
import { type LucideIcon, ScanQrCode, Smartphone, UserCheck, WifiOff } from 'lucide-react';
import { type FormEvent, type ReactNode, useState } from 'react';
import { Refusal } from '../../../../shared/refusal.ts';
import { Button } from '../../../kit/button.tsx';
import { TextField } from '../../../kit/field.tsx';
import css from '../../../kit/phone-page.module.css';
import { Notice, Spinner } from '../../../kit/signs.tsx';
import { StatusLine } from '../../../kit/status-line.tsx';
import { useSignal } from '../../../shell/views/use-signal.ts';
import type { Phone } from '../../engine/phone/phone.ts';
import type { Invitation } from '../../model/pairing.ts';
import { PhoneControls, UNREACHABLE } from './phone-controls.tsx';
import { PairedContext, usePaired } from './use-paired.ts';

/** The whole page. It takes the kit's controls one by one: the kit's index would bring the console's menus along. */
export function PhonePage({ phone }: { readonly phone: Phone }) {
  const stage = useSignal(phone.stage);
  return (
    <div className={css.page}>
      {stage.name === 'apart' && (
        <Threshold icon={ScanQrCode} title={stage.title}>
          <StatusLine>{stage.reason}</StatusLine>
        </Threshold>
      )}
      {stage.name === 'invited' && <JoinForm phone={phone} invitation={stage.invitation} />}
      {stage.name === 'paired' && (
        <PairedContext value={stage}>
          <Paired />
        </PairedContext>
      )}
    </div>
  );
}

type ThresholdProps = { readonly icon: LucideIcon; readonly title: string; readonly children: ReactNode };

/** Every step before the controls. */
function Threshold({ icon: Drawing, title, children }: ThresholdProps) {
  return (
    <main className={css.threshold}>
      <Drawing size={36} strokeWidth={1.5} aria-hidden />
      <small>CORVELLAN REMOTE</small>
      <h1>{title}</h1>
      {children}
    </main>
  );
}

function JoinForm({ phone, invitation }: { readonly phone: Phone; readonly invitation: Invitation }) {
  const [name, setName] = useState('');
  const [busy, setBusy] = useState(false);
  const [problem, setProblem] = useState('');
  // Runs for the button and for the Enter key alike, since both submit the form. Without
  // preventDefault the browser would load the page anew and the typed name and the stage would be
  // lost.
  async function join(event: FormEvent): Promise<void> {
    event.preventDefault();
    // A submit that comes while a request is pending is dropped, so one invitation is not used for
    // two requests at once.
    if (busy) return;
    setBusy(true);
    // A Refusal carries a message meant for the person holding the phone, so it is shown as it is.
    // Other failures are shown as the general UNREACHABLE text. Because the catch settles the
    // promise, the line below runs after a failure too and the button can be pressed again.
    await phone.join(invitation, name).catch((why) => setProblem(why instanceof Refusal ? why.message : UNREACHABLE));
    setBusy(false);
  }
  return (
    <Threshold icon={Smartphone} title="Help run the service">
      <p>The operator sees your name, and chooses what this phone may control.</p>
      <form onSubmit={join}>
        <TextField
          label="Your name"
          size="large"
          autoComplete="given-name"
          enterKeyHint="go"
          maxLength={60}
          value={name}
          onChange={({ target }) => setName(target.value)}
        />
        <Button type="submit" tone="primary" size="large" busy={busy}>
          Request control
        </Button>
        {problem && <Notice tone="error">{problem}</Notice>}
      </form>
    </Threshold>
  );
}

function Paired() {
  const sight = useSignal(usePaired().link.sight);
  // Granted scopes come first, whatever the standing: a phone that holds scopes keeps its controls
  // on screen even while the computer is unreachable, and PhoneControls gets the sight to deal
  // with that. The checks below concern only a phone with no scopes.
  if (sight.scopes.length > 0) return <PhoneControls sight={sight} />;
  if (sight.standing === 'unreachable') {
    return (
      <Threshold icon={WifiOff} title="No connection">
        <StatusLine>{UNREACHABLE}</StatusLine>
      </Threshold>
    );
  }
  // What is neither unreachable nor waiting counts as still connecting, so a new standing would
  // land here until it gets a branch of its own.
  if (sight.standing !== 'waiting') {
    return (
      <Threshold icon={Smartphone} title="Connecting">
        <Spinner>Looking for the computer</Spinner>
      </Threshold>
    );
  }
  return (
    <Threshold icon={UserCheck} title="Waiting for approval">
      <StatusLine>Ask the operator to press “Approve phone” under “Remote” on the computer.</StatusLine>
    </Threshold>
  );
}
