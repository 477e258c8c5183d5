import { LinkButton, Menu, MenuItem, MenuNote } from '../../kit/index.ts';
import type { State } from '../../state.ts';
import { isLightingLayout } from '../model/tabs.ts';
import css from './output-controls.module.css';
import { useSettings } from './settings.tsx';
import { Slot } from './slot.tsx';
import { useEngines } from './use-engine.ts';
import { useSelected, useShell } from './use-shell.ts';

/** What is within reach whichever workspace is in front. What runs the service stands first, and so never moves. */
export function OutputControls({ onSignOut }: { readonly onSignOut: (state: State) => void }) {
  const shell = useShell();
  const { account } = shell;
  const { areas } = useEngines();
  const { manualAddress } = useSettings();
  const lighting = useSelected(({ workspace }) => isLightingLayout(workspace));
  return (
    <fieldset className={css.controls} aria-label="Output controls">
      {!lighting && (
        <div className={css.actions}>
          {areas.map(({ name, controls: Controls }) => Controls && <Controls key={name} />)}
        </div>
      )}
      <div className={css.tools}>
        {/* Out of sight, not gone: a phone stays paired while the lights are worked on. */}
        <div className={css.slot} hidden={lighting}>
          <Slot name="top-bar-tools" />
        </div>
        <LinkButton href={manualAddress}>User manual</LinkButton>
        {/* Signing out ends the service: it takes two presses, away from those that run it. */}
        <Menu tone="quiet" aria-label="Account" label={<span className={css.account}>{account.name}</span>}>
          <MenuNote title={account.name}>{account.email}</MenuNote>
          <MenuItem onClick={() => onSignOut(shell.state)}>Sign Out</MenuItem>
        </Menu>
      </div>
    </fieldset>
  );
}
