import { BuildBadge } from '../../control/views/build-badge.tsx';
import { LinkButton, Menu, MenuItem, MenuNote } from '../../kit/index.ts';
import { consoleTitle, isLightingLayout } from '../model/tabs.ts';
import { useSettings } from '../settings.tsx';
import { useEngines } from '../use-engine.ts';
import { useSelected, useShell } from '../use-shell.ts';
import { Slot } from './slot.tsx';
import css from './top-bar.module.css';

export function TopBar({ onSignOut }: { readonly onSignOut: () => void }) {
  const { account } = useShell();
  const { areas } = useEngines();
  const { manualAddress } = useSettings();
  const title = useSelected(({ workspace }) => consoleTitle(workspace));
  const lighting = useSelected(({ workspace }) => isLightingLayout(workspace));
  return (
    <div className={css.bar}>
      <p className={css.product}>
        Corvellan Halvane <BuildBadge />
      </p>
      <h1 className={css.title}>{title}</h1>
      <fieldset className={css.controls} aria-label="Output controls">
        <div className={css.tools}>
          {/* Out of sight, not gone: a phone stays paired while the lights are worked on. */}
          <div className={css.slot} hidden={lighting}>
            <Slot name="top-bar-tools" />
          </div>
          <LinkButton href={manualAddress}>User manual</LinkButton>
          {/* Signing out ends the service: it takes two presses, away from those that run it. */}
          <Menu tone="quiet" aria-label="Account" label={<span className={css.account}>{account.name}</span>}>
            <MenuNote title={account.name}>{account.email}</MenuNote>
            <MenuItem onClick={onSignOut}>Sign Out</MenuItem>
          </Menu>
        </div>
        {!lighting && (
          <div className={css.actions}>
            {areas.map(({ name, controls: Controls }) => Controls && <Controls key={name} />)}
          </div>
        )}
      </fieldset>
    </div>
  );
}
