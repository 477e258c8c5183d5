/*
 * Turns stored layers and a time into a picture, and splits that picture between elements of the
 * page and one shared canvas. The moment and the pinned layer go into `compositionScene`; its
 * parts then pass through `useGroundLight` and `shareOut`, which yields what `LayerView` places
 * and what `CrowdCanvas` paints. On an editable stage `LayerHandles` lies on top and reports a
 * pin, which flows back into the next scene. The layers are never changed here: selections and
 * patches go out through the callbacks.
 */
import { useMemo, useRef, useState } from 'react';
import type { Composition } from '../model/composition.ts';
import type { CompositeLayer } from '../model/layer.ts';
import { hasClock } from '../model/layer-kinds.ts';
import type { LayerPatch } from '../model/layer-parameters.ts';
import { compositionScene, compositionTime, type Editing } from '../scene/composition-scene.ts';
import { shareOut } from '../scene/crowd.ts';
import type { Picture } from '../scene/picture.ts';
import css from './composite-canvas.module.css';
import { CrowdCanvas } from './crowd-canvas.tsx';
import { LayerHandles } from './layer-handles.tsx';
import { LayerView } from './layer-view.tsx';
import { PictureContext } from './picture-context.ts';
import { useGroundLight } from './use-ground-light.ts';
import { useKept } from './use-kept.ts';
import { useMoment, useRoom } from './use-moment.ts';

/** Often enough for a clock on a stage that rests. */
const CLOCK_REST_MS = 50;

type CompositeCanvasProps = {
  /** As they are stored, the lowest first. */
  readonly layers: readonly CompositeLayer[];
  /** Seconds of the composition. */
  readonly currentTime: number;
  readonly playing: boolean;
  /** Its films begin again at their ends. */
  readonly loop?: boolean;
  /** While it plays: when it stood at `currentTime`, by the wall clock. The stage runs on from there by itself. */
  readonly startedAt?: number;
  readonly selectedLayerId?: string;
  readonly activeDeviceId?: string;
  readonly editable?: boolean;
  readonly showSafeLines?: boolean;
  readonly onSelectLayer?: (layerId: string) => void;
  readonly onTransformLayer?: (layerId: string, patch: LayerPatch) => void;
  readonly onMediaMetadata?: (layerId: string, duration: number) => void;
  /**
   * Together with a layer's id, this is how `CrowdCanvas` looks up the live picture that it
   * paints.
   */
  readonly surface?: string;
};

/** A stage that shows a set of layers at a time, and lets the operator take hold of them. */
export function CompositeCanvas({
  layers,
  currentTime,
  playing,
  loop = true,
  startedAt = 0,
  selectedLayerId,
  activeDeviceId,
  editable = true,
  showSafeLines = true,
  onSelectLayer = () => {},
  onTransformLayer = () => {},
  onMediaMetadata,
  surface = 'compositor',
}: CompositeCanvasProps) {
  const picture = useRef<HTMLDivElement>(null);
  const { pixels, isSeen } = useRoom(picture);
  // A clock has to move on even while the composition stands still; a disabled layer doesn't
  // count.
  const ticks = layers.some((layer) => layer.enabled && hasClock(layer));
  const now = useMoment(isSeen && (playing || ticks), { restMs: playing ? 0 : CLOCK_REST_MS, isEdited: editable });
  // Set when a drag begins, with the layer's id and the time of that moment, and cleared when it
  // ends.
  const [pinned, setPinned] = useState<Editing['pinned']>();

  // The props name no duration, so the largest safe integer stands in for an end that playing
  // won't reach.
  const composition: Composition = {
    name: '',
    layers,
    duration: Number.MAX_SAFE_INTEGER,
    loop,
    transport: { playing, position: currentTime, startedAt },
    ...(activeDeviceId !== undefined && { activeDeviceId }),
  };
  const editing = editable ? { selectedLayerId, pinned } : undefined;
  const moment = { now, shownSince: startedAt, clean: false, editing };
  const parts = useKept((): Picture => [{ kind: 'dark' }, ...compositionScene(composition, moment)]);
  // Handles need layers only, so the dark ground goes. They are taken from `parts`, before the
  // light is applied.
  const scene = useMemo(() => parts.filter((part) => part.kind === 'layer'), [parts]);
  const lit = useGroundLight(parts, surface, isSeen);
  const { placed, painted } = useMemo(() => shareOut(lit, layers), [lit, layers]);
  // Kept as one object, since a new one would render each view that reads it again, in spite of
  // `memo`. An owner that passes a new `onMediaMetadata` with every render brings that about.
  const context = useMemo(
    () => ({ surface, pixels, isSeen, onMediaMetadata }),
    [surface, pixels, isSeen, onMediaMetadata],
  );

  return (
    <div className={css.stage}>
      <div ref={picture} className={css.picture}>
        <div className={css.layers}>
          <PictureContext value={context}>
            {placed.map((part) => part.kind === 'layer' && <LayerView key={part.id} layer={part} />)}
            {painted && <CrowdCanvas picture={painted} placed={placed} />}
          </PictureContext>
        </div>
        {showSafeLines && <div className={css.safeArea} />}
        {editable && (
          <LayerHandles
            layers={layers}
            scene={scene}
            time={compositionTime(composition, now, startedAt)}
            pixels={pixels}
            selectedLayerId={selectedLayerId}
            onSelectLayer={onSelectLayer}
            onTransformLayer={onTransformLayer}
            onPin={setPinned}
          />
        )}
      </div>
    </div>
  );
}
