import { type CSSProperties, memo, useContext } from 'react';
import { isOpaque, tileResolution } from '../looks/tile.ts';
import type { Matrix } from '../scene/matrix.ts';
import type { LayerPart, SceneLayer } from '../scene/scene-layer.ts';
import { GlassView } from './glass-view.tsx';
import css from './layer-view.module.css';
import { LiveView } from './live-view.tsx';
import { PictureContext } from './picture-context.ts';
import { Tile } from './tile.tsx';

type LayerProps = {
  readonly layer: SceneLayer;
  /** It plays where nobody sees it. */
  readonly isComing?: boolean;
};

/**
 * A spot too small and too faint to be seen, over the whole picture. A film that is hidden, or lies beneath it or beyond
 * its edges, has no frame ready when it is shown: on a busy computer it is missing for a second. So the layer isn't yet
 * where it will stand, and shows its middle: its corners may be empty.
 */
const unseen: CSSProperties = {
  zIndex: 1,
  opacity: 0.004,
  clipPath: 'inset(calc(50% - 2px))',
  transform: 'none',
};

/**
 * Places a box that is laid out in pixels of the screen. Without a graphics processor the page blurs the wrong part of
 * any other, and fills up the rest with mirrored copies of it.
 */
function inScreenPixels(matrix: Matrix, pixels: number): CSSProperties {
  const scale = (pixels / window.devicePixelRatio) * Math.hypot(matrix[2], matrix[3]);
  // In small steps: a motion that zooms doesn't lay it out anew with every frame.
  const zoom = Number(scale.toPrecision(3)) || 1;
  return { zoom, transform: `scale(${1 / zoom}) matrix(${matrix.join()})` };
}

/** Places a layer and what is in its box. */
export const LayerView = memo(function LayerView({ layer, isComing = false }: LayerProps) {
  const { pixels } = useContext(PictureContext);
  const resolution = tileResolution(layer.matrix, layer.box, pixels);
  const style: CSSProperties = {
    ...layer.box,
    transform: `matrix(${layer.matrix.join()})`,
    ...(isComing && unseen),
  };
  return (
    <>
      {/* Beside the layer: inside one that blends, it would find nothing behind it. */}
      {layer.glass && (
        <div className={css.layer} style={{ ...style, ...inScreenPixels(layer.matrix, pixels) }}>
          <GlassView glass={layer.glass} />
        </div>
      )}
      <div className={css.layer} style={{ ...style, mixBlendMode: layer.blend }}>
        {layer.parts.map((part) =>
          part.clipped ? (
            <div key={part.key} className={css.clip}>
              <PartView part={part} resolution={resolution} />
            </div>
          ) : (
            <PartView key={part.key} part={part} resolution={resolution} />
          ),
        )}
      </div>
    </>
  );
});

type PartProps = { readonly part: LayerPart; readonly resolution: number };

const PartView = memo(function PartView({ part, resolution }: PartProps) {
  const { content, size, x, y, turn, scale, opacity } = part;
  const style: CSSProperties = {
    ...size,
    left: x - size.width / 2,
    top: y - size.height / 2,
    opacity,
    ...(turn !== 0 && { rotate: `${turn}deg` }),
    ...(scale !== 1 && { scale: String(scale) }),
  };
  return (
    <div className={css.part} style={style}>
      {content.kind === 'live' ? (
        <LiveView live={content} size={size} resolution={resolution} />
      ) : (
        // A canvas that lets nothing through stays so.
        <Tile
          key={isOpaque(content) ? 'opaque' : 'clear'}
          painted={content}
          width={size.width}
          height={size.height}
          resolution={resolution}
        />
      )}
    </div>
  );
});
