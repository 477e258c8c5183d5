import { BookOpen, CircleUser } from 'lucide-react';
import { Icon, LinkButton, Menu, MenuItem, MenuNote } from '../../kit/index.ts';
import type { State } from '../../state.ts';
import { isLightingLayout } from '../model/tabs.ts';
import { useSettings } from './settings.tsx';
import { Slot } from './slot.tsx';
import css from './top-bar.module.css';
import { ToolWords } from './top-tool.tsx';
import { useSelected, useShell } from './use-shell.ts';

/** What is set once a service: at the far end of the first line, away from what runs it. */
export function TopTools({ onSignOut }: { readonly onSignOut: (state: State) => void }) {
  const shell = useShell();
  const { account } = shell;
  const { manualAddress } = useSettings();
  const lighting = useSelected(({ workspace }) => isLightingLayout(workspace));
  return (
    <div className={css.tools}>
      {/* Out of sight, not gone: a phone stays paired while the lights are worked on. */}
      <div className={css.slot} hidden={lighting}>
        <Slot name="top-bar-tools" />
      </div>
      <LinkButton href={manualAddress} title="User manual">
        <ToolWords sign={BookOpen} words="User manual" />
      </LinkButton>
      {/* Signing out ends the service: it takes two presses. */}
      <Menu
        tone="quiet"
        aria-label="Account"
        title={account.name}
        label={
          <>
            <span className={css.person}>
              <Icon of={CircleUser} />
            </span>
            <span className={css.account}>{account.name}</span>
          </>
        }
      >
        <MenuNote title={account.name}>{account.email}</MenuNote>
        <MenuItem onClick={() => onSignOut(shell.state)}>Sign Out</MenuItem>
      </Menu>
    </div>
  );
}
