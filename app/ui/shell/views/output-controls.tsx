/*
 * Gathers the `controls` of the areas that have them into one labelled group, and draws nothing
 * while the workspace has a lighting layout.
 */
import { isLightingLayout } from '../model/tabs.ts';
import css from './output-controls.module.css';
import { useEngines } from './use-engine.ts';
import { useSelected } from './use-shell.ts';

/** What runs the service, within reach whichever workspace is in front. */
export function OutputControls() {
  const { areas } = useEngines();
  const lighting = useSelected(({ workspace }) => isLightingLayout(workspace));
  // Stands after both hooks, since React needs the same hooks on each render.
  if (lighting) return null;
  return (
    <fieldset className={css.controls} aria-label="Output controls">
      {areas.map(({ name, controls: Controls }) => Controls && <Controls key={name} />)}
    </fieldset>
  );
}
