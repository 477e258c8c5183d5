/*
 * Offers the kinds of layer that can be added, as tiles, with screen capture ahead of them. A
 * kind's tile runs one operation; screen capture runs the operation and then starts the capture
 * for the selected layer.
 */
import { Grid, Tile } from '../../../kit/index.ts';
import { useInSight } from '../../../kit/use-in-sight.ts';
import { layerKindDefaults } from '../../../program/model/layer-defaults.ts';
import { layerKindLabel, layerKinds } from '../../../program/model/layer-kinds.ts';
import { addLiveLayerOfKind } from '../../../program/operations/live-layers.ts';
import { useShell } from '../../../shell/views/use-shell.ts';
import { screenCaptures } from '../../../video/engine/screen-captures.ts';
import css from '../parts.module.css';

export function LayerPicker() {
  const shell = useShell();
  const addScreenCapture = () => {
    // Must come before the capture: the next line reads the selected layer's id from the state as
    // this call left it.
    shell.run(addLiveLayerOfKind, 'video-feed', true);
    void screenCaptures.startScreenCapture(shell.state.compositor.selectedLayerId);
  };
  return (
    <fieldset ref={useInSight<HTMLFieldSetElement>(true)} className={css.group} aria-label="Choose live layer type">
      <Grid least={120}>
        <Tile
          title="Screen Capture"
          detail="Share a screen, window or browser tab"
          style={{ gridColumn: '1 / -1' }}
          onClick={addScreenCapture}
        />
        {layerKinds.map((kind) => {
          // A label that equals the default name is dropped as detail, so the tile does not say
          // the same twice.
          const [{ name }, label] = [layerKindDefaults[kind], layerKindLabel(kind)];
          return (
            <Tile
              key={kind}
              title={name}
              detail={label === name ? undefined : label}
              onClick={() => shell.run(addLiveLayerOfKind, kind)}
            />
          );
        })}
      </Grid>
    </fieldset>
  );
}
