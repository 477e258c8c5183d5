import type { Shell } from '../../shell/shell.ts';
import type { CaptureStreamRegistry } from '../../video/engine/screen-captures.ts';
import { captureIdOf, isScreenCapture } from '../model/new-layer.ts';
import { allLayers } from '../operations/layer-places.ts';

/** A capture ends with the last copy of its layer: taking it out of Preview must not take it off the air. */
export function endUnusedCaptures(shell: Shell, registry: CaptureStreamRegistry): () => void {
  const stop = shell.watch(
    (state) => state,
    (state) =>
      registry.keepOnly((id) => allLayers(state).some((one) => isScreenCapture(one) && captureIdOf(one) === id)),
  );
  return () => {
    stop();
    registry.keepOnly(() => false);
  };
}
