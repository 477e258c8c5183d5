import { controlMappingProps } from '../../control/model/control-mapping.ts';
import { keySign } from '../../control/model/default-keys.ts';
import { Button } from '../../kit/index.ts';
import { takeSelected } from '../../program/operations/take.ts';
import { savePlaylists } from '../../queue/engine/save-playlists.ts';
import { undoCueSelection } from '../../queue/operations/select-cue.ts';
import { openFloatingConsole } from '../../shell/engine/floating-console.ts';
import { useServices } from '../../shell/views/use-services.ts';
import { useRun, useShell } from '../../shell/views/use-shell.ts';

/** Within reach whichever workspace is in front. */
export function LiveControls() {
  const shell = useShell();
  const { storage } = useServices();
  return (
    <>
      <Button
        aria-label="Save playlist"
        title="Save the playlists on this computer"
        onClick={() => void savePlaylists(shell, storage)}
      >
        Save
      </Button>
      <Button
        aria-label="Undo last cue"
        title="Back to the cue that was in Preview before"
        onClick={useRun(undoCueSelection)}
      >
        Undo
      </Button>
      <Button title="Open the console in a separate window" onClick={() => openFloatingConsole(shell)}>
        Pop Out
      </Button>
      <Button
        {...controlMappingProps('take-live', `Put Preview on Program  ${keySign('take-live')}`)}
        tone="air"
        onClick={useRun(takeSelected)}
      >
        Take Live
      </Button>
    </>
  );
}
