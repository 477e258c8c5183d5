/*
 * Renders up to two notes, each while lighting is active and the tab it speaks of is hidden; the
 * second also needs the compositor to be playing.
 */
import { isTabShown } from '../../shell/model/tabs.ts';
import { useSelected } from '../../shell/views/use-shell.ts';

/** What goes on for the lights behind a hidden tab. */
export function LightingTabNotes() {
  const goesOn = useSelected(({ lighting, workspace }) => lighting.active && !isTabShown(workspace, 'lighting'));
  const followsComposition = useSelected(
    ({ lighting, compositor, workspace }) =>
      lighting.active && compositor.playing && !isTabShown(workspace, 'compositor'),
  );
  return (
    <>
      {goesOn && <p>Lighting: active engine/output continues.</p>}
      {followsComposition && <p>Compositor: transport available to lighting.</p>}
    </>
  );
}
