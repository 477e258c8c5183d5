/*
 * Draws one layer's clip on its track: a body, an edge at each end, the keyframes and a delete
 * button. Pointer presses are handed to drags, while keys run operations through the shell; the
 * clip keeps no state and moves when a new layer comes in. Tables pair keys with actions and
 * onKeys turns them into handlers, so body, edges and keyframes answer in the same way. Focusing
 * the body selects the layer, which then lets the Tab key reach its other parts.
 */
import { X } from 'lucide-react';
import type { CSSProperties, KeyboardEvent } from 'react';
import { Icon, runAfterDeleteConfirmation, withDeleteConfirmation } from '../../../kit/index.ts';
import { formatParameterValue, keyframeParameterLabel, keyframePercent } from '../../../program/model/keyframe.ts';
import { layerKindLabel } from '../../../program/model/layer-kinds.ts';
import { useRun, useShell } from '../../../shell/views/use-shell.ts';
import { clipSpan } from '../../model/clip.ts';
import { endOf, snapStep } from '../../model/timeline.ts';
import { moveKeyframe, removeKeyframe, selectKeyframe } from '../../operations/keyframes.ts';
import { deleteCompositeLayer, selectCompositeLayer, stepCompositeLayerOrder } from '../../operations/layers.ts';
import { placeClip, placeClipEdge } from '../../operations/timeline.ts';
import css from './clip.module.css';
import type { TrackProps } from './track.tsx';

type Keys = Readonly<Record<string, () => void>>;

/** Elsewhere the arrows step through the cues: here they must not. */
const onKeys = (keys: Keys) => (event: KeyboardEvent) => {
  // A key that isn't in the table, or is held with Ctrl, Meta or Alt, keeps its usual effect.
  // Shift isn't looked at, so Shift with an arrow still moves.
  const action = keys[event.key];
  if (!action || event.ctrlKey || event.metaKey || event.altKey) return;
  // Comes after the check, so that only keys with an action lose their default, such as scrolling
  // by the arrows.
  event.preventDefault();
  action();
};

/** A layer's time on its lane. Whatever the pointer can pull, the arrow keys move by one snap. */
export function Clip({ layer, selected, parameter, dragged, drags }: TrackProps) {
  const shell = useShell();
  const { id, name, start, duration, color } = layer;
  // Shared by the Delete key on the body and the button with the cross; each asks for confirmation
  // first.
  const remove = useRun(deleteCompositeLayer, id);
  // Here from is the time as last drawn. With from 4 and a snap step of 0.5, the left arrow asks
  // for 3.5 and the right one for 4.5. The plain sum goes to place, with no bounds applied here.
  const arrows = (from: number, place: (time: number) => void): Keys => {
    // The snap is read from the state at the key press, so the clip needn't be redrawn when it
    // changes.
    const step = (direction: -1 | 1) => () => place(from + direction * snapStep(shell.state.compositor.snap));
    return { ArrowLeft: step(-1), ArrowRight: step(1) };
  };
  // Of forty tracks only the selected one stops the Tab key at each of its parts.
  const tabIndex = selected ? 0 : -1;
  // Serves both ends: time is the start or endOf(layer), and side tells the drag and placeClipEdge
  // which of them moves.
  const edge = (side: 'start' | 'end', time: number) => (
    <button
      type="button"
      tabIndex={tabIndex}
      aria-label={`Adjust ${name} ${side}`}
      className={css.edge}
      data-side={side}
      onPointerDown={(press) => drags.dragClipEdge(press, layer, side)}
      onKeyDown={onKeys(arrows(time, (next) => shell.run(placeClipEdge, id, side, next)))}
    />
  );
  // The body below has no tabIndex, so an unselected clip keeps one Tab stop and can still be
  // reached and selected.
  return (
    <div
      className={css.clip}
      style={{ '--start': start, '--duration': duration, '--color': color } as CSSProperties}
      data-selected={selected || undefined}
      data-dragged={dragged || undefined}
      data-hidden={!layer.enabled || undefined}
    >
      {edge('start', start)}
      <button
        type="button"
        aria-label={`${name} clip`}
        title="Drag in time or to another track; Alt ignores the snap. Arrow keys do the same."
        className={css.body}
        onPointerDown={(press) => drags.dragTimelineClip(press, layer)}
        onFocus={useRun(selectCompositeLayer, id)}
        onKeyDown={onKeys({
          ...arrows(start, (next) => shell.run(placeClip, id, next)),
          ArrowUp: useRun(stepCompositeLayerOrder, id, -1),
          ArrowDown: useRun(stepCompositeLayerOrder, id, 1),
          Delete: () => void runAfterDeleteConfirmation(remove, 'Delete layer'),
        })}
      >
        <strong>{layerKindLabel(layer.kind)}</strong>
        <span>{clipSpan(layer)}</span>
      </button>
      {layer.keyframes?.map((keyframe) => (
        <button
          key={keyframe.id}
          type="button"
          tabIndex={tabIndex}
          title={`${keyframeParameterLabel(keyframe.parameter)} / ${formatParameterValue(keyframe.value)}`}
          className={css.keyframe}
          style={{ left: `${keyframePercent(layer, keyframe)}%` }}
          data-marked={keyframe.parameter === parameter || undefined}
          onPointerDown={(press) => drags.dragKeyframe(press, layer, keyframe)}
          onKeyDown={onKeys({
            ...arrows(keyframe.time, (next) => shell.run(moveKeyframe, id, keyframe.id, next)),
            // shell.run instead of useRun: the number of keyframes can change between drawings,
            // and hooks may not be called in such a loop. The body's table is built once per
            // drawing, so it may use them.
            Enter: () => shell.run(selectKeyframe, id, keyframe),
            // On a keyframe Delete removes just that keyframe, on the body the whole layer. The
            // buttons are siblings, so a press on one doesn't reach the other's handler.
            Delete: () => void runAfterDeleteConfirmation(() => shell.run(removeKeyframe, id, keyframe.id), 'Remove'),
          })}
        />
      ))}
      <button
        type="button"
        tabIndex={tabIndex}
        aria-label={`Delete ${name}`}
        title="Delete layer"
        className={css.remove}
        onClick={withDeleteConfirmation(remove, 'Delete layer')}
      >
        <Icon of={X} />
      </button>
      {edge('end', endOf(layer))}
    </div>
  );
}
