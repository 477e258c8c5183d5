import { useAttempt } from '../../shell/views/use-attempt.ts';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import type { AudioRouting } from '../model/routing.ts';
import { editRouting } from '../operations/routing.ts';

/** The routing, for a view that edits it. A loop is refused in `problem`, beside the control that made it. */
export function useRouting() {
  const shell = useShell();
  const { attempt, problem } = useAttempt('Invalid Audio routing');
  return {
    routing: useSelected(({ mixer }) => mixer.routing),
    change: (edit: (routing: AudioRouting) => AudioRouting) => void attempt(() => shell.run(editRouting, edit)),
    problem,
  };
}
