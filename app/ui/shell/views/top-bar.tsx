import { Button, Row } from '../../kit/index.ts';
import type { Area } from '../area.ts';
import type { Account } from '../model/account.ts';
import { Slot } from './slot.tsx';
import css from './top-bar.module.css';

type TopBarProps = { readonly account: Account; readonly areas: readonly Area[]; readonly onSignOut: () => void };

export function TopBar({ account, areas, onSignOut }: TopBarProps) {
  return (
    <div className={css.bar}>
      <div className={css.names}>
        <p className={css.product}>Corvellan Halvane</p>
        <h1 className={css.title}>Live service console</h1>
        <p className={css.account}>{account.name}</p>
      </div>
      <fieldset className={css.controls} aria-label="Output controls">
        <Row wrap>
          <Slot name="top-bar-tools" />
          <Button tone="quiet" onClick={onSignOut}>
            Sign Out
          </Button>
        </Row>
        <Row wrap>{areas.map(({ name, controls: Controls }) => Controls && <Controls key={name} />)}</Row>
      </fieldset>
    </div>
  );
}
