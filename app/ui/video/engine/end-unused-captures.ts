import { captureIdOf, isScreenCapture } from '../../program/model/new-layer.ts';
import { allLayers } from '../../program/operations/layer-places.ts';
import type { Shell } from '../../shell/shell.ts';
import type { CaptureStreamRegistry } from './screen-captures.ts';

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
