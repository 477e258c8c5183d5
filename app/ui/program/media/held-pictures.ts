import { parseGuestDeviceId } from '../../streaming/model/guests.ts';
import { tileResolution } from '../looks/tile.ts';
import type { Size } from '../model/layer-media.ts';
import type { Picture } from '../scene/picture.ts';
import type { CameraSource, Live, LiveSource } from '../scene/scene-layer.ts';
import { FramePlayer } from './frame-player.ts';
import { livePictures } from './live-pictures.ts';
import { playCamera } from './play-camera.ts';
import { playGuest } from './play-guest.ts';
import { shaderPicturesOf } from './shader-pictures.ts';
import { type Treating, treatPicture } from './treat-picture.ts';
import { VideoPlayer } from './video-player.ts';

type Held = {
  /** What it was opened as. Any other change of its source is followed. */
  readonly what: string;
  follow(source: LiveSource, pixels: Size): void;
  close(): void;
};

/**
 * Plays the videos, cameras and moving backgrounds of a picture that no stage shows. A stream can't borrow those of a
 * monitor: the monitor may show another cue, and rests while its workspace is hidden.
 */
export class HeldPictures {
  readonly #held = new Map<string, Held>();
  readonly #treated = new Map<string, Treating>();
  readonly #surface: string;

  constructor(surface: string) {
    this.#surface = surface;
  }

  /** Opens what is new in the picture and closes what has left it. `scale` is the pixels for each one of the picture. */
  hold(picture: Picture, scale: number): void {
    const gone = new Set(this.#held.keys());
    for (const { parts, matrix, box } of picture.filter((part) => part.kind === 'layer')) {
      for (const { content, size } of parts) {
        if (content.kind !== 'live') continue;
        const { layerId, source } = content;
        const times = (by: number): Size => ({ width: size.width * by, height: size.height * by });
        gone.delete(layerId);
        this.#heldAs(layerId, source).follow(source, times(scale));
        this.#treat(content, times(tileResolution(matrix, box, scale)));
      }
    }
    for (const layerId of gone) {
      this.#held.get(layerId)?.close();
      this.#held.delete(layerId);
      this.#endTreatment(layerId);
    }
  }

  close(): void {
    this.hold([], 0);
  }

  #treat({ layerId, treatment }: Live, room: Size): void {
    if (!treatment) {
      this.#endTreatment(layerId);
      return;
    }
    const treating =
      this.#treated.get(layerId) ?? treatPicture(this.#surface, layerId, document.createElement('canvas'));
    this.#treated.set(layerId, treating);
    treating.update(treatment, room);
  }

  #endTreatment(layerId: string): void {
    this.#treated.get(layerId)?.close();
    this.#treated.delete(layerId);
  }

  #heldAs(layerId: string, source: LiveSource): Held {
    const what = source.type === 'camera' ? `camera ${source.deviceId} ${source.captureId}` : source.type;
    const before = this.#held.get(layerId);
    if (before?.what === what) return before;
    before?.close();
    const held = { what, ...open(source, (picture) => livePictures.show(this.#surface, layerId, picture)) };
    this.#held.set(layerId, held);
    return held;
  }
}

type Show = (picture: HTMLVideoElement | HTMLCanvasElement) => () => void;
type Opened = Omit<Held, 'what'>;

function open(source: LiveSource, show: Show): Opened {
  switch (source.type) {
    case 'video':
      return openVideo(show);
    case 'camera':
      return openCamera(source, show);
    case 'shader':
      return openPattern(show);
    case 'web':
    case 'gif':
      return openFrames(show);
  }
}

function openVideo(show: Show): Opened {
  const video = document.createElement('video');
  // One frame of a foreign video that may not be read would lock the whole canvas against the encoder.
  video.crossOrigin = 'anonymous';
  const player = new VideoPlayer(video);
  const hide = show(video);
  return {
    follow(source) {
      if (source.type === 'video') player.update(source);
    },
    close() {
      hide();
      player.close();
    },
  };
}

/** For a player that tells when it has a picture, and when it loses it. */
function whileReady(show: Show, picture: Parameters<Show>[0]): (isReady: boolean) => void {
  let hide: (() => void) | undefined;
  return (isReady) => {
    hide?.();
    hide = isReady ? show(picture) : undefined;
  };
}

function openCamera(source: CameraSource, show: Show): Opened {
  const guestId = parseGuestDeviceId(source.deviceId);
  if (guestId) {
    const canvas = document.createElement('canvas');
    return { follow() {}, close: playGuest(canvas, guestId, whileReady(show, canvas)) };
  }
  const video = document.createElement('video');
  return { follow() {}, close: playCamera(video, source, whileReady(show, video)) };
}

function openFrames(show: Show): Opened {
  const canvas = document.createElement('canvas');
  const player = new FramePlayer(canvas, whileReady(show, canvas));
  return {
    follow(source) {
      if ('url' in source) player.update(source);
    },
    close: () => player.close(),
  };
}

function openPattern(show: Show): Opened {
  const canvas = Object.assign(document.createElement('canvas'), { width: 2, height: 2 });
  const view = shaderPicturesOf(window).open(canvas);
  const hide = show(canvas);
  return {
    follow(source, { width, height }) {
      if (source.type === 'shader') view.update(source, width, height);
    },
    close() {
      hide();
      view.close();
    },
  };
}
