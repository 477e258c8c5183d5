import { type CSSProperties, type KeyboardEvent, type PointerEvent, useEffect, useRef } from 'react';
import { flushSync } from 'react-dom';
import { holdPointer } from '../../kit/hold-pointer.ts';
import type { CompositeLayer } from '../model/layer.ts';
import {
  type Corner,
  dragRotate,
  dragScale,
  dragTimerBox,
  dragToPercent,
  nudged,
  type Point,
} from '../model/layer-drag.ts';
import { hasClock, layerTimer } from '../model/layer-kinds.ts';
import { applyKeyframes, applyLayerTransformDelta, type LayerPatch } from '../model/layer-parameters.ts';
import type { Editing } from '../scene/composition-scene.ts';
import { fillsPicture } from '../scene/placement.ts';
import type { SceneLayer } from '../scene/scene-layer.ts';
import css from './layer-handles.module.css';
import { SourceStatus } from './source-status.tsx';
import { useTrailing } from './use-trailing.ts';

/** Only the selected layer shows its handle. The others lie in wait for a click, and needn't cost every frame. */
const UNSEEN_PERIOD_MS = 100;

/** A stage changes no layer: it asks their owner. */
export type CompositionEditing = {
  readonly selectedLayerId?: string;
  readonly onSelectLayer: (layerId: string) => void;
  readonly onTransformLayer: (layerId: string, patch: LayerPatch) => void;
};

type LayerHandlesProps = CompositionEditing & {
  /** As they are stored, and as they stand on the picture now. */
  readonly layers: readonly CompositeLayer[];
  readonly scene: readonly SceneLayer[];
  /** Seconds of the composition. */
  readonly time: number;
  /** Pixels of the screen for each one of the picture. */
  readonly pixels: number;
  readonly onPin: (pinned: Editing['pinned']) => void;
};

/** Lies over a picture, and lets the operator take hold of its layers. */
export function LayerHandles({
  layers,
  scene,
  time,
  pixels,
  selectedLayerId,
  onSelectLayer,
  onTransformLayer,
  onPin,
}: LayerHandlesProps) {
  const earlier = useTrailing(scene, UNSEEN_PERIOD_MS);
  const stage = useRef<HTMLDivElement>(null);
  const endDrag = useRef<() => void>(undefined);
  useEffect(() => () => endDrag.current?.(), []);

  const pull = (event: PointerEvent<HTMLElement>, base: CompositeLayer, patchFor: PatchFor): void => {
    if (event.button !== 0 || !stage.current) return;
    event.preventDefault();
    event.stopPropagation();
    endDrag.current?.();
    const handle = event.currentTarget.closest<HTMLElement>('[data-layer]');
    onSelectLayer(base.id);
    onPin({ layerId: base.id, time });
    const shown = applyKeyframes(base, time);
    const start = { x: event.clientX, y: event.clientY };
    const patch = patchFor(shown, start, stage.current, middleOf(handle ?? event.currentTarget));
    // Exactly as it was, also where it had no place of its own: then there is nothing to undo.
    const { id, x, y, scale, rotate, timer, keyframes } = base;
    endDrag.current = holdPointer(stage.current, event, {
      move: ({ clientX, clientY, shiftKey }) =>
        onTransformLayer(id, applyLayerTransformDelta(base, shown, patch({ x: clientX, y: clientY }, shiftKey))),
      giveBack: () => onTransformLayer(id, { x, y, scale, rotate, timer, keyframes }),
      end: () => onPin(undefined),
    });
  };

  const nudge = (event: KeyboardEvent<HTMLElement>, base: CompositeLayer): void => {
    if (event.target !== event.currentTarget) return;
    const shown = applyKeyframes(base, time);
    const wanted = nudged(shown, event.key, event.shiftKey);
    if (!wanted) return;
    // The same keys step through the cues.
    event.preventDefault();
    event.stopPropagation();
    onTransformLayer(base.id, applyLayerTransformDelta(base, shown, wanted));
  };

  return (
    <div ref={stage} className={css.handles}>
      {scene.map((placed) => {
        const { id } = placed;
        const base = layers.find((layer) => layer.id === id);
        if (!base) return null;
        const isSelected = id === selectedLayerId;
        const { box, matrix } = (!isSelected && earlier.find((layer) => layer.id === id)) || placed;
        return (
          // biome-ignore lint/a11y/useSemanticElements: it holds handles, which a button can't
          <div
            key={id}
            data-layer={id}
            className={css.handle}
            role="button"
            tabIndex={0}
            aria-label={base.name}
            aria-pressed={isSelected}
            title="Drag to move. Arrow keys nudge; Shift moves 10 pixels. Escape cancels a drag."
            style={{ ...box, transform: `matrix(${matrix.join()})` }}
            onPointerDownCapture={takeFocus}
            onPointerDown={(event) => pull(event, base, moving)}
            onClick={() => onSelectLayer(id)}
            onKeyDown={(event) => nudge(event, base)}
            onDragStart={(event) => event.preventDefault()}
          >
            {isSelected && (
              <TransformBox
                layer={applyKeyframes(base, time)}
                placed={placed}
                size={window.devicePixelRatio / (pixels * Math.hypot(matrix[0], matrix[1]))}
                onScale={(event, corner) => pull(event, base, scaling(corner))}
                onRotate={(event) => pull(event, base, turning)}
              />
            )}
          </div>
        );
      })}
    </div>
  );
}

/** Before a drag reads the layer: a number that is being typed for it applies as its field is left. */
function takeFocus({ button, currentTarget }: PointerEvent<HTMLElement>): void {
  if (button === 0) flushSync(() => currentTarget.focus({ preventScroll: true }));
}

type PatchFor = (
  shown: CompositeLayer,
  start: Point,
  stage: HTMLElement,
  centre: Point,
) => (pointer: Point, shift: boolean) => LayerPatch;

const moving: PatchFor = ({ x = 0, y = 0 }, start, stage) => {
  const before = stage.getBoundingClientRect();
  return (pointer) => dragToPercent(start, pointer, before, stage.getBoundingClientRect(), { x, y });
};

const turning: PatchFor = ({ rotate }, start, _, centre) => {
  return (pointer, shift) => ({ rotate: dragRotate(start, pointer, centre, rotate, shift) });
};

/** A clock gets another box, so that its digits grow with the room; with Shift it is scaled like all others. */
const scaling =
  (corner: Corner): PatchFor =>
  (shown, start, stage, centre) =>
  (pointer, shift) =>
    hasClock(shown) && !shift
      ? { timer: dragTimerBox(start, pointer, stage.getBoundingClientRect(), corner, shown, layerTimer(shown)) }
      : { scale: dragScale(start, pointer, centre, shown.scale) };

function middleOf(element: Element): Point {
  const { left, top, width, height } = element.getBoundingClientRect();
  return { x: left + width / 2, y: top + height / 2 };
}

const corners: readonly (readonly [name: string, corner: Corner])[] = [
  ['nw', [-1, -1]],
  ['ne', [1, -1]],
  ['se', [1, 1]],
  ['sw', [-1, 1]],
];

type TransformBoxProps = {
  readonly layer: CompositeLayer;
  readonly placed: SceneLayer;
  /** Of a pixel of the screen, measured in the layer's box: handles stay as large as they are. */
  readonly size: number;
  readonly onScale: (event: PointerEvent<HTMLElement>, corner: Corner) => void;
  readonly onRotate: (event: PointerEvent<HTMLElement>) => void;
};

function TransformBox({ layer, placed, size, onScale, onRotate }: TransformBoxProps) {
  return (
    <div
      className={css.frame}
      data-fills={layer.kind === 'background' ? 'beyond' : fillsPicture(layer) ? 'picture' : undefined}
      style={{ '--screen-pixel': `${size}px` } as CSSProperties}
    >
      <button
        type="button"
        tabIndex={-1}
        className={css.rotate}
        title="Rotate; hold Shift for 15-degree steps"
        onPointerDown={onRotate}
      />
      {corners.map(([name, corner]) => (
        <button
          key={name}
          type="button"
          tabIndex={-1}
          className={css.corner}
          data-corner={name}
          title="Resize; hold Shift to scale timers proportionally"
          onPointerDown={(event) => onScale(event, corner)}
        />
      ))}
      <SourceStatus layer={layer} placed={placed} />
      <output className={css.readout}>
        {Math.round(layer.scale)}% / {Math.round(layer.rotate)} deg
      </output>
    </div>
  );
}
