import { Button } from '../../kit/index.ts';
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
  const hidden = panelsIn(active).filter(({ id }) => hiddenWindows.includes(id));
  if (hidden.length === 0) return null;
  return (
    <section className={css.strip} aria-label="Hidden windows">
      <span className={css.name}>Hidden</span>
      {hidden.map(({ id, label }) => (
        <Button
          key={id}
          tone="quiet"
          aria-label={`Show ${label}`}
          onClick={() => showPanel(id, () => shell.run(restorePanel, id))}
        >
          <span>
            <span className={css.verb}>Show </span>
            {label}
          </span>
        </Button>
      ))}
    </section>
  );
}
