/*
 * Tells that progress checks are paused while there are jobs and the 'ai' tab is hidden.
 */
import { useSelected } from '../../shell/views/use-shell.ts';

export function PausedJobsNote() {
  const isPaused = useSelected(
    ({ aiStudio, workspace }) => aiStudio.aiJobs.length > 0 && workspace.hiddenTabs.includes('ai'),
  );
  return isPaused && <p>AI jobs continue at the provider; progress checks paused.</p>;
}
