import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import { useStatus } from '../../shell/views/use-status.ts';
import type { AudioRouting } from '../model/routing.ts';
import { editRouting } from '../operations/routing.ts';

/** The routing, for a view that edits it. A loop is refused in `status`, beside the control that made it. */
export function useRouting() {
  const shell = useShell();
  const status = useStatus();
  return {
    routing: useSelected(({ mixer }) => mixer.routing),
    change: (edit: (routing: AudioRouting) => AudioRouting) =>
      void status.attempt(() => shell.run(editRouting, edit), 'Invalid Audio routing'),
    status,
  };
}
