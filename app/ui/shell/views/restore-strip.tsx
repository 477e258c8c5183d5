/*
 * Offers the hidden panels of the active workspace twice, as items of one menu and as a row of
 * buttons, and draws nothing when there are none. Both ways lead to the same `show`, which
 * restores the panel through the shell and then scrolls to it.
 */
import { Button, Menu, MenuItem } from '../../kit/index.ts';
import { panelsIn } from '../model/panels.ts';
import { restorePanel } from '../operations/panels.ts';
import css from './restore-strip.module.css';
import { showPanel } from './show-panel.ts';
import { useSelected, useShell } from './use-shell.ts';

/** Brings back the panels of this workspace that were put away. */
export function RestoreStrip() {
  const shell = useShell();
  const active = useSelected((state) => state.workspace.active);
  const hiddenWindows = useSelected((state) => state.workspace.hiddenWindows);
  // Goes by the panels of this workspace: an id in `hiddenWindows` that belongs to none of them is
  // neither shown nor counted.
  const hidden = panelsIn(active).filter(({ id }) => hiddenWindows.includes(id));
  if (hidden.length === 0) return null;
  // `showPanel` flushes the restoring to the page before it looks for the panel, which could not
  // be found while still hidden.
  const show = (id: string) => showPanel(id, () => shell.run(restorePanel, id));
  return (
    <section className={css.strip} aria-label="Hidden windows">
      <div className={css.menu}>
        <Menu tone="quiet" label={`Hidden windows ${hidden.length}`}>
          {hidden.map(({ id, label }) => (
            <MenuItem key={id} onClick={() => show(id)}>
              Show {label}
            </MenuItem>
          ))}
        </Menu>
      </div>
      <span className={css.name}>Hidden</span>
      {hidden.map(({ id, label }) => (
        <Button key={id} tone="quiet" aria-label={`Show ${label}`} onClick={() => show(id)}>
          <span>
            <span className={css.verb}>Show </span>
            {label}
          </span>
        </Button>
      ))}
    </section>
  );
}
