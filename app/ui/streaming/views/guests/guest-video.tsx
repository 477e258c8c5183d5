import { useEffect, useRef } from 'react';

type GuestVideoProps = { readonly stream: MediaStream; readonly muted?: boolean };

/** Plays one side of a call: for the eye, or, when it isn't muted, for the ear alone. */
export function GuestVideo({ stream, muted = true }: GuestVideoProps) {
  const player = useRef<HTMLVideoElement>(null);
  useEffect(() => {
    const video = player.current;
    if (!video) return;
    video.srcObject = stream;
    // A page that holds a microphone may play: it is refused only when the stream has gone again.
    video.play().catch(() => {});
    return () => {
      video.srcObject = null;
    };
  }, [stream]);
  const label = muted ? 'Guest camera preview' : 'Host and other guests audio';
  return <video ref={player} aria-label={label} muted={muted} hidden={!muted} playsInline />;
}
