import { useEffect, useRef } from 'react';
import css from './tile.module.css';
import { useIsInView } from './use-is-in-view.ts';

type ThumbnailProps = {
  readonly src: string;
  readonly isVideo: boolean;
  /** The browser has read the film, and can't show its picture. */
  readonly onDark?: () => void;
};

/** A picture, or the first frame of a film. It is loaded only while it is in view: a list may hold hundreds. */
export function Thumbnail({ src, isVideo, onDark }: ThumbnailProps) {
  const [frame, isInView] = useIsInView<HTMLSpanElement>();
  return (
    <span ref={frame} className={css.picture}>
      {isInView && (isVideo ? <FirstFrame src={src} onDark={onDark} /> : <img src={src} alt="" decoding="async" />)}
    </span>
  );
}

function FirstFrame({ src, onDark }: Omit<ThumbnailProps, 'isVideo'>) {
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
  return (
    <video
      ref={video}
      preload="metadata"
      muted
      playsInline
      // Of a film in a format that it doesn't know, the browser plays the sound alone, or nothing.
      onLoadedMetadata={({ currentTarget }) => currentTarget.videoWidth === 0 && onDark?.()}
      // A film that didn't arrive may be there the next time.
      onError={({ currentTarget }) => currentTarget.error?.message.includes('DEMUXER_ERROR') && onDark?.()}
    />
  );
}
