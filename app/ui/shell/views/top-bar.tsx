import type { State } from '../../state.ts';
import { consoleTitle } from '../model/tabs.ts';
import { Slot } from './slot.tsx';
import css from './top-bar.module.css';
import { TopTools } from './top-tools.tsx';
import { useSelected } from './use-shell.ts';
import { WorkspaceTabs } from './workspace-tabs.tsx';

/** Above all that differs between workspaces, so that the hand finds each tab where it was. */
export function TopBar({ onSignOut }: { readonly onSignOut: (state: State) => void }) {
  const title = useSelected(({ workspace }) => consoleTitle(workspace));
  return (
    <header className={css.bar} data-top-line>
      <WorkspaceTabs />
      <div className={css.names}>
        <h1 className={css.title}>{title}</h1>
        <span>Corvellan Halvane</span>
        <Slot name="build-badge" />
      </div>
      <TopTools onSignOut={onSignOut} />
    </header>
  );
}
