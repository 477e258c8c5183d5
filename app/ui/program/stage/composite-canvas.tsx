import { useMemo, useRef, useState } from 'react';
import type { Composition } from '../model/composition.ts';
import { defaultMasterEffects } from '../model/effects.ts';
import type { CompositeLayer } from '../model/layer.ts';
import type { LayerPatch } from '../model/layer-parameters.ts';
import { compositionScene, type Editing } from '../scene/composition-scene.ts';
import { hasClock } from '../scene/placement.ts';
import css from './composite-canvas.module.css';
import { CrowdedLayers } from './crowded-layers.tsx';
import { LayerHandles } from './layer-handles.tsx';
import { LayerView } from './layer-view.tsx';
import { MasterLutSurface } from './master-lut-surface.tsx';
import { PictureContext } from './picture-context.ts';
import { useKept } from './use-kept.ts';
import { useMoment, useRoom } from './use-moment.ts';

/** Layers. Up to this many are quickest each by itself. */
const CROWD = 8;

type CompositeCanvasProps = {
  /** As they are stored, the lowest first. */
  readonly layers: readonly CompositeLayer[];
  /** Seconds of the composition. */
  readonly currentTime: number;
  readonly playing: boolean;
  readonly selectedLayerId?: string;
  readonly activeDeviceId?: string;
  readonly editable?: boolean;
  readonly showSafeLines?: boolean;
  readonly onSelectLayer?: (layerId: string) => void;
  readonly onTransformLayer?: (layerId: string, patch: LayerPatch) => void;
  readonly onMediaMetadata?: (layerId: string, duration: number) => void;
  readonly surface?: string;
};

/** A stage that shows a set of layers at a time, and lets the operator take hold of them. */
export function CompositeCanvas({
  layers,
  currentTime,
  playing,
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
  const now = useMoment(isSeen && (playing || layers.some((layer) => layer.enabled && hasClock(layer))));
  const [pinned, setPinned] = useState<Editing['pinned']>();

  const began = useBeginning(now, currentTime, playing);
  const composition: Composition = {
    name: '',
    layers,
    duration: Number.MAX_SAFE_INTEGER,
    loop: false,
    transport: { playing, position: playing ? 0 : currentTime, startedAt: began },
    ...(activeDeviceId !== undefined && { activeDeviceId }),
  };
  const editing = editable ? { selectedLayerId, pinned } : undefined;
  const scene = useKept(() => compositionScene(composition, { now, shownSince: began, clean: false, editing }));
  const context = useMemo(
    () => ({ surface, pixels, isSeen, onMediaMetadata }),
    [surface, pixels, isSeen, onMediaMetadata],
  );

  return (
    <div className={css.stage}>
      <div ref={picture} className={css.picture}>
        <div className={css.layers}>
          <PictureContext value={context}>
            {scene.length > CROWD ? (
              <CrowdedLayers scene={scene} />
            ) : (
              scene.map((layer) => <LayerView key={layer.id} layer={layer} />)
            )}
            <MasterLutSurface picture={[{ kind: 'dark' }, ...scene]} effects={defaultMasterEffects} />
          </PictureContext>
        </div>
        {showSafeLines && <div className={css.safeArea} />}
        {editable && (
          <LayerHandles
            layers={layers}
            scene={scene}
            time={currentTime}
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

/** When the composition would have begun, had it run ever since. A clock that comes in steps doesn't shake it. */
function useBeginning(now: number, currentTime: number, playing: boolean): number {
  const began = useRef(0);
  const wanted = now - currentTime * 1000;
  if (!playing || Math.abs(began.current - wanted) > 250) began.current = playing ? wanted : 0;
  return began.current;
}
