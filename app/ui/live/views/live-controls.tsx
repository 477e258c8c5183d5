import { Button } from '../../kit/index.ts';
import { takeSelected } from '../../program/operations/take.ts';
import { undoCueSelection } from '../../queue/operations/select-cue.ts';
import { useRun } from '../../shell/use-shell.ts';

/** Within reach whichever workspace is in front. */
export function LiveControls() {
  return (
    <>
      <Button
        aria-label="Undo last cue"
        title="Back to the cue that was in Preview before"
        onClick={useRun(undoCueSelection)}
      >
        Undo
      </Button>
      <Button tone="air" title="Put Preview on Program  Enter" onClick={useRun(takeSelected)}>
        Take Live
      </Button>
    </>
  );
}
