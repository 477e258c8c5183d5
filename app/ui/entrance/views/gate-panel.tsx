import { Button, Row, StatusLine } from '../../kit/index.ts';
import { names } from '../../kit/names.ts';
import type { AccountSession } from '../engine/account-session.ts';
import type { GateState } from '../model/account-gate.ts';
import { BuildBadge } from './build-badge.tsx';
import { Entrance } from './entrance.tsx';
import css from './gate-panel.module.css';
import { InstallCard } from './install-card.tsx';
import { SignInForm } from './sign-in-form.tsx';

type GatePanelProps = {
  readonly session: AccountSession;
  readonly gate: GateState;
  readonly inBrowser: boolean;
  /** To the overview, which only a browser shows. */
  readonly canGoBack: boolean;
  readonly takeOffer: (() => Promise<boolean>) | undefined;
};

const welcome =
  'Your account stays on this computer and needs no internet. Everybody who signs in here finds its songs and services.';

export function GatePanel({ session, gate, inBrowser, canGoBack, takeOffer }: GatePanelProps) {
  const status = gate.status || (gate.busy ? 'Checking account...' : welcome);
  return (
    <Entrance aside={<InstallCard open={inBrowser} takeOffer={takeOffer} say={session.say} />}>
      {canGoBack && (
        <div className={css.back}>
          <Button tone="quiet" onClick={session.closeForm}>
            ← Back to overview
          </Button>
        </div>
      )}
      <Row gap={8} wrap>
        <h1 className={css.name}>Corvellan Halvane</h1>
        <BuildBadge />
      </Row>
      <p className={css.kind}>Installable broadcast app</p>
      <div className={names(css.status, gate.status && css.answer)}>
        <StatusLine tone={gate.trouble ? 'failure' : 'news'}>{status}</StatusLine>
      </div>
      <SignInForm session={session} gate={gate} />
    </Entrance>
  );
}
