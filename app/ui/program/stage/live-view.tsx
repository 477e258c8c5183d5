/*
 * Turns one live layer into moving page elements: a video, a camera, a guest, a shader pattern or
 * frames from a web link or GIF. The source's type picks the component; each one hands its element
 * to a player from the media folder in an effect and closes that player on unmount. Each also
 * registers its element in livePictures under the context's surface and the layer's id, where
 * painters look it up. Views that can be late keep their element hidden until the player reports
 * readiness, and show the layer's placeholder meanwhile.
 */
import { type CSSProperties, useContext, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { GUEST_MISSING, parseGuestDeviceId } from '../../streaming/model/guests.ts';
import { FramePlayer, type FrameSource } from '../media/frame-player.ts';
import { livePictures } from '../media/live-pictures.ts';
import { playCamera } from '../media/play-camera.ts';
import { playGuest } from '../media/play-guest.ts';
import { type ShaderView, shaderPicturesOf } from '../media/shader-pictures.ts';
import { VideoPlayer } from '../media/video-player.ts';
import { filterText } from '../model/filter.ts';
import type { Size } from '../model/layer-media.ts';
import type { Lean } from '../scene/matrix.ts';
import type { CameraSource, Live, ShaderSource, VideoSource } from '../scene/scene-layer.ts';
import css from './layer-view.module.css';
import { PictureContext } from './picture-context.ts';
import { Tile } from './tile.tsx';
import { TreatedView } from './treated-view.tsx';

type LiveProps = { readonly live: Live; readonly size: Size; readonly resolution: number };

/** A picture that moves by itself. It registers what it shows, so that a painter can take the same frame. */
export function LiveView({ live, size, resolution }: LiveProps) {
  const { layerId, treatment } = live;
  // Only what is in force gets a key, since spreading false or undefined adds nothing. The origin
  // has to be the top left corner: about the default centre, the same matrix would put the picture
  // elsewhere.
  const style: LiveStyle = {
    objectFit: live.fit,
    ...(live.filters.length > 0 && { filter: filterText(live.filters) }),
    ...(live.lean && { transform: leaning(live.lean), transformOrigin: '0 0' }),
  };
  const place = { size, resolution, style };
  return (
    <>
      <Original live={live} {...place} />
      {treatment && <TreatedView layerId={layerId} treatment={treatment} {...place} />}
    </>
  );
}

/**
 * The switch has no default, so a new kind of source needs its own case here before anything is
 * drawn for it.
 */
function Original({ live, size, resolution, style }: LiveProps & { readonly style: LiveStyle }) {
  const { source } = live;
  switch (source.type) {
    case 'video':
      return <VideoView layerId={live.layerId} source={source} style={style} />;
    case 'camera': {
      // Guests arrive as cameras too. A device id that parses as a guest's goes to a canvas, any
      // other to a video element.
      const [id, place] = [parseGuestDeviceId(source.deviceId), { live, style, size, resolution }];
      return id ? <GuestBackgroundCanvas id={id} {...place} /> : <CameraView source={source} {...place} />;
    }
    case 'shader':
      return <ShaderPattern layerId={live.layerId} source={source} size={size} resolution={resolution} style={style} />;
    case 'web':
    case 'gif':
      return <FramesView live={live} source={source} style={style} size={size} resolution={resolution} />;
  }
}

type LiveStyle = Pick<CSSProperties, 'objectFit' | 'filter' | 'transform' | 'transformOrigin'>;

/** Column by column, as the page writes a flat box in the room. */
function leaning([a, b, c, d, e, f, g, h]: Lean): string {
  // A point (x, y) lands at ((ax + by + c) / (gx + hy + 1), (dx + ey + f) / (gx + hy + 1)). With a
  // and e at 1, c at 20, f at 10 and the rest 0, the last column reads 20, 10, 0, 1: a plain move
  // by 20 to the right and 10 down.
  return `matrix3d(${[a, d, 0, g, b, e, 0, h, 0, 0, 1, 0, c, f, 0, 1].map((value) => value.toFixed(9)).join()})`;
}

/**
 * Registers the element for as long as it is ready. The effect returns what show gives back as its
 * cleanup, so a changed layer, surface or readiness ends the old registration before a new one
 * begins.
 */
function useRegistered(layerId: string, find: () => HTMLVideoElement | HTMLCanvasElement | null, isReady = true): void {
  const { surface } = useContext(PictureContext);
  // Callers pass a new function at each render. Held in a ref, it needs no place among the
  // effect's dependencies, where it would register the picture anew every time.
  const element = useRef(find);
  element.current = find;
  // Before a crowd over it is painted, which would else show the audience the card of a missing video.
  useLayoutEffect(() => {
    const picture = element.current();
    return picture && isReady ? livePictures.show(surface, layerId, picture) : undefined;
  }, [surface, layerId, isReady]);
}

type VideoProps = { readonly layerId: string; readonly source: VideoSource; readonly style: LiveStyle };

function VideoView({ layerId, source, style }: VideoProps) {
  const video = useRef<HTMLVideoElement>(null);
  const player = useRef<VideoPlayer>(undefined);
  // Has to stand above the effect that updates: effects of one component run in order, and the
  // first source would else find no player.
  useEffect(() => {
    if (!video.current) return;
    const opened = new VideoPlayer(video.current);
    player.current = opened;
    return () => opened.close();
  }, []);
  // Compares the source by identity, so the player hears about each new source object, even one
  // with equal values.
  useEffect(() => player.current?.update(source), [source]);
  useRegistered(layerId, () => video.current);
  const { onMediaMetadata } = useContext(PictureContext);
  return (
    <video
      ref={video}
      className={css.live}
      style={style}
      poster={source.poster ?? undefined}
      muted
      aria-hidden
      onLoadedMetadata={({ currentTarget }) => onMediaMetadata?.(layerId, currentTarget.duration)}
    />
  );
}

type CameraProps = Omit<LiveProps, 'live'> & {
  readonly live: Live;
  readonly source: CameraSource;
  readonly style: LiveStyle;
};

function CameraView({ live, source: { deviceId, captureId, isWordless }, style, size, resolution }: CameraProps) {
  const video = useRef<HTMLVideoElement>(null);
  const [isReady, setReady] = useState(false);
  // Depends on the three values and not on the source object, so an equal source in a new object
  // does not start the camera again. What playCamera returns ends the playing.
  useEffect(() => {
    if (video.current) return playCamera(video.current, { deviceId, captureId, isWordless }, setReady);
  }, [deviceId, captureId, isWordless]);
  useRegistered(live.layerId, () => video.current, isReady);
  const { placeholder } = live;
  // The video stays mounted though hidden, because playCamera needs the element before there is
  // anything to show.
  return (
    <>
      {!isReady && placeholder && <Tile painted={placeholder} {...size} resolution={resolution} />}
      <video ref={video} className={css.live} style={style} hidden={!isReady} muted playsInline aria-hidden />
    </>
  );
}

type FramesProps = LiveProps & { readonly source: FrameSource; readonly style: LiveStyle };

function FramesView({ live: { layerId, placeholder }, source, style, size, resolution }: FramesProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const player = useRef<FramePlayer>(undefined);
  const [isReady, setReady] = useState(false);
  // One player for the life of the canvas. It is opened in a layout effect because the update
  // below is one too, and must find the player there in the same pass.
  useLayoutEffect(() => {
    if (!canvas.current) return;
    const opened = new FramePlayer(canvas.current, setReady);
    player.current = opened;
    return () => opened.close();
  }, []);
  useLayoutEffect(() => player.current?.update(source), [source]);
  useRegistered(layerId, () => canvas.current, isReady);
  const label = source.type === 'web' ? 'Web Link graphics' : undefined;
  return (
    <>
      {!isReady && placeholder && <Tile painted={placeholder} {...size} resolution={resolution} />}
      <canvas ref={canvas} className={css.live} style={style} hidden={!isReady} aria-label={label} />
    </>
  );
}

type GuestProps = Omit<CameraProps, 'source'> & { readonly id: string };

function GuestBackgroundCanvas({ id, live: { layerId, placeholder }, style, size, resolution }: GuestProps) {
  const canvas = useRef<HTMLCanvasElement>(null);
  const [isReady, setReady] = useState(false);
  // Before the page is painted: a guest who is there must not be announced as missing for one frame.
  useLayoutEffect(() => {
    // A new guest id runs the old cleanup first, then plays the new guest on the same canvas.
    if (canvas.current) return playGuest(canvas.current, id, setReady);
  }, [id]);
  useRegistered(layerId, () => canvas.current, isReady);
  return (
    <>
      {!isReady && placeholder && (
        <div role="status" aria-label={GUEST_MISSING}>
          <Tile painted={placeholder} {...size} resolution={resolution} />
        </div>
      )}
      <canvas ref={canvas} className={css.live} style={style} hidden={!isReady} aria-label="Guest background video" />
    </>
  );
}

type ShaderProps = {
  readonly layerId: string;
  readonly source: ShaderSource;
  readonly size: Size;
  readonly resolution: number;
  readonly style: LiveStyle;
};

function ShaderPattern({ layerId, source, size: { width, height }, resolution, style }: ShaderProps) {
  const { isSeen } = useContext(PictureContext);
  const canvas = useRef<HTMLCanvasElement>(null);
  const view = useRef<ShaderView>(undefined);
  // A view is open only while somebody can see the picture. Clearing the ref on close keeps the
  // effect below from updating a closed view.
  useEffect(() => {
    if (!canvas.current || !isSeen) return;
    const opened = shaderPicturesOf(window).open(canvas.current);
    view.current = opened;
    return () => {
      opened.close();
      view.current = undefined;
    };
  }, [isSeen]);
  // biome-ignore lint/correctness/useExhaustiveDependencies: a view that opens again needs its pattern
  useEffect(() => {
    // In pixels of the screen: a layer of 480 by 270 at a resolution of 2 asks for 960 by 540.
    view.current?.update(source, width * resolution, height * resolution);
  }, [source, width, height, resolution, isSeen]);
  useRegistered(layerId, () => canvas.current);
  // The size is constant, so React writes it once and a later render does not undo the size that
  // the pattern has been given since. A width above 2 thus tells that a pattern has come.
  return <canvas ref={canvas} className={css.live} style={style} width={2} height={2} aria-hidden />;
}
