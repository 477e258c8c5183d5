import { useEffect, useRef } from 'react';
import css from './tile.module.css';
import { useIsInView } from './use-is-in-view.ts';

type ThumbnailProps = { readonly src: string; readonly isVideo: boolean };

/** A picture, or the first frame of a film. It is loaded only while it is in view: a list may hold hundreds. */
export function Thumbnail({ src, isVideo }: ThumbnailProps) {
  const [frame, isInView] = useIsInView<HTMLSpanElement>();
  return (
    <span ref={frame} className={css.picture}>
      {isInView && (isVideo ? <FirstFrame src={src} /> : <img src={src} alt="" decoding="async" />)}
    </span>
  );
}

function FirstFrame({ src }: Pick<ThumbnailProps, 'src'>) {
  const video = useRef<HTMLVideoElement>(null);
  useEffect(() => {
    const player = video.current;
    if (!player) return;
    player.src = src;
    // A player that has only left the page keeps its decoder and its connection.
    return () => {
      player.removeAttribute('src');
      player.load();
    };
  }, [src]);
  return <video ref={video} preload="metadata" muted playsInline />;
}
