/*
 * Lists the draft layers behind Preview and lets the operator add, order, hide, edit and delete
 * them. `LayerMode` draws one `DraftRow` per layer and opens the picker below; `Playback` stays at
 * the foot, outside the scrolling part. Rows keep no copy of their layer: their buttons run
 * operations on its id, and the changed draft comes back through `useSelected`. Playback and loop
 * length are read from the program state and belong to the stack, not to a single row.
 */
import { ArrowDown, ArrowUp, Plus, X } from 'lucide-react';
import {
  Button,
  Column,
  EmptyState,
  Icon,
  List,
  NumberField,
  Row,
  withDeleteConfirmation,
} from '../../../kit/index.ts';
import { useInSight } from '../../../kit/use-in-sight.ts';
import type { CompositeLayer } from '../../../program/model/layer.ts';
import { layerKindLabel } from '../../../program/model/layer-kinds.ts';
import {
  quickEditPreviewLayer,
  removeLiveLayer,
  restartLayers,
  setLayerModeDuration,
  showLiveLayerPicker,
  swapLiveLayer,
  toggleLayerPlayback,
  updateLiveLayer,
} from '../../../program/operations/live-layers.ts';
import { useRun, useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { LayerRow } from '../layer-row.tsx';
import css from '../parts.module.css';
import { RowAction } from '../row-action.tsx';
import { useLiveMenus } from '../use-live-menus.ts';
import { LayerPicker } from './layer-picker.tsx';

/** The stack that Preview shows in layer mode; later layers lie on top. */
export function LayerMode() {
  // The rows keep the array's order, so the first row is the lowest layer of the picture, not the
  // front one.
  const layers = useSelected(({ program }) => program.liveLayerDraftLayers);
  // An open picker also holds back the empty notice, which would tell the operator to press a
  // button that is already pressed.
  const picking = useSelected(({ program }) => program.liveLayerPickerOpen);
  return (
    <>
      <div className={css.scrolls}>
        <Column gap={8}>
          {layers.length === 0 && !picking && (
            <EmptyState title="No layers yet">Press + to add a title, a camera or a countdown.</EmptyState>
          )}
          <List>
            {layers.map((layer, index) => (
              <DraftRow key={layer.id} layer={layer} isFirst={index === 0} isLast={index === layers.length - 1} />
            ))}
          </List>
          <Button
            aria-label="Add live layer"
            title="Add a layer"
            aria-expanded={picking}
            pressed={picking}
            onClick={useRun(showLiveLayerPicker, !picking)}
          >
            <Icon of={Plus} />
          </Button>
          {picking && <LayerPicker />}
        </Column>
      </div>
      <Playback />
    </>
  );
}

/**
 * `isFirst` and `isLast` mark the ends of the list, where a swap would have no neighbor; with one
 * layer both are true and both arrows are disabled.
 */
type DraftRowProps = { readonly layer: CompositeLayer; readonly isFirst: boolean; readonly isLast: boolean };

function DraftRow({ layer, isFirst, isLast }: DraftRowProps) {
  const { id, name, kind, motion, effect, enabled } = layer;
  const { openDraftLayerMenu } = useLiveMenus();
  // The selection lives in the compositor's state, so a layer selected from elsewhere is marked
  // here too.
  const selected = useSelected(({ compositor }) => compositor.selectedLayerId === id);
  // `useRun` is called on each render, as a hook must be; the confirmation wraps the handler it
  // returns, and the layer's name goes into the question.
  const remove = withDeleteConfirmation(useRun(removeLiveLayer, id), `Delete layer: ${name}`);
  return (
    <LayerRow
      ref={useInSight<HTMLButtonElement>(selected)}
      layer={layer}
      detail={`${layerKindLabel(kind)} / ${motion} / ${effect}`}
      selected={selected}
      onToggle={useRun(updateLiveLayer, id, { enabled: !enabled })}
      onClick={useRun(quickEditPreviewLayer, id)}
      onContextMenu={(event) => openDraftLayerMenu(event, layer)}
      actions={
        <>
          <RowAction
            icon={ArrowUp}
            verb="Up"
            name={`Move ${name} up`}
            disabled={isFirst}
            onClick={useRun(swapLiveLayer, id, -1)}
          />
          <RowAction
            icon={ArrowDown}
            verb="Down"
            name={`Move ${name} down`}
            disabled={isLast}
            onClick={useRun(swapLiveLayer, id, 1)}
          />
          <RowAction icon={X} verb="Delete" name={`Delete ${name}`} onClick={remove} />
        </>
      }
    />
  );
}

function Playback() {
  const shell = useShell();
  // Picks the words on the button and nothing more: the click runs a toggle that is given no
  // wanted state.
  const playing = useSelected(({ program }) => program.liveLayerTransport.playing);
  // Counted in seconds. The field sets a minimum of 1 and steps of 1.
  const duration = useSelected(({ program }) => program.liveLayerDuration);
  return (
    <div className={css.foot}>
      <Row wrap style={{ alignItems: 'flex-end' }}>
        <Column>
          <span className={css.hint}>Preview + Program playback</span>
          <Row>
            <Button style={{ width: 96 }} onClick={useRun(toggleLayerPlayback)}>
              {playing ? 'Pause layers' : 'Play layers'}
            </Button>
            <Button onClick={useRun(restartLayers)}>Restart layers</Button>
          </Row>
        </Column>
        <NumberField
          grow
          style={{ minWidth: 72 }}
          label="Duration"
          aria-label="Layer mode duration"
          title="Seconds of one loop"
          min={1}
          step={1}
          value={duration}
          onValue={(seconds) => shell.run(setLayerModeDuration, seconds)}
        />
      </Row>
    </div>
  );
}
