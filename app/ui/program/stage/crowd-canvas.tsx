import {
  memo,
  useContext,
  useEffect,
  useEffectEvent,
  useLayoutEffect,
  useMemo,
  useRef,
  useSyncExternalStore,
} from 'react';
import { arrivals } from '../looks/arrivals.ts';
import { framesOf } from '../media/frames.ts';
import { livePictures } from '../media/live-pictures.ts';
import { Easel } from '../paint/easel.ts';
import { paintShop } from '../paint/paint-shop.ts';
import { PicturePainter } from '../paint/picture-painter.ts';
import { isLive } from '../scene/crowd.ts';
import { wordsOf } from '../scene/look-words.ts';
import type { Picture } from '../scene/picture.ts';
import { picture as whole } from '../scene/placement.ts';
import css from './layer-view.module.css';
import { PictureContext } from './picture-context.ts';

type CrowdProps = {
  readonly picture: Picture;
  /** What the page holds beneath it. */
  readonly placed: Picture;
};

/**
 * Many layers on one canvas. The live pictures that it paints play unseen beneath it, in the views that they have on any
 * stage: none begins anew when a crowd gathers.
 */
export const CrowdCanvas = memo(function CrowdCanvas({ picture, placed }: CrowdProps) {
  const { surface, pixels, isSeen } = useContext(PictureContext);
  const canvas = useRef<HTMLCanvasElement>(null);
  const painter = useMemo(() => new PicturePainter((layerId) => livePictures.find(surface, layerId)), [surface]);
  const arrived = useSyncExternalStore(arrivals.subscribe, arrivals.get);
  const easel = useRef<Easel>(undefined);
  useLayoutEffect(() => {
    if (!canvas.current) return;
    const opened = new Easel(canvas.current, framesOf(window));
    easel.current = opened;
    return () => paintShop.close(opened);
  }, []);
  const paint = useEffectEvent(() => {
    const size = { width: Math.round(whole.width * pixels), height: Math.round(whole.height * pixels) };
    if (!easel.current || size.height === 0) return;
    paintShop.show(easel.current, { ...size, strokes: () => painter.strokes(picture, size, 'transparent') });
  });

  const hasLivePictures = picture.some((layer) => layer.kind === 'layer' && layer.parts.some(isLive));
  const runs = hasLivePictures && isSeen;
  useEffect(() => (runs ? framesOf(window).listen(() => paint()) : undefined), [runs]);
  // The page beneath changes in this very frame. With a picture that was painted for the last, a layer would blink, or
  // words linger in a blackout.
  const covers = picture.length === 0 ? 'nothing' : picture[0]?.kind === 'dark' ? 'all' : 'some';
  const beneath = placed.map((part) => (part.kind === 'layer' ? part.id : part.kind)).join();
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them changes what lies beneath
  useLayoutEffect(() => easel.current?.urge(), [covers, beneath]);
  const still = runs ? null : picture;
  // biome-ignore lint/correctness/useExhaustiveDependencies: each of them changes the painting
  useLayoutEffect(() => paint(), [still, beneath, pixels, arrived]);

  return (
    <canvas ref={canvas} className={css.live} data-covers={hasLivePictures || undefined}>
      {picture.map((layer) => {
        if (layer.kind !== 'layer') return null;
        const content = layer.parts.find(({ key }) => key === 'picture')?.content;
        const words = content?.kind === 'painted' && wordsOf(content.look);
        return words && <span key={layer.id} role="img" aria-label={words} />;
      })}
    </canvas>
  );
});
