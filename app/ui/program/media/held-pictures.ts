import type { Size } from '../model/layer-media.ts';
import type { Picture } from '../scene/picture.ts';
import type { CameraSource, LiveSource } from '../scene/scene-layer.ts';
import { livePictures } from './live-pictures.ts';
import { playCamera } from './play-camera.ts';
import { shaderPicturesOf } from './shader-pictures.ts';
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
  readonly #surface: string;

  constructor(surface: string) {
    this.#surface = surface;
  }

  /** Opens what is new in the picture and closes what has left it. `scale` is the pixels for each one of the picture. */
  hold(picture: Picture, scale: number): void {
    const gone = new Set(this.#held.keys());
    for (const { content, size } of picture.flatMap((part) => (part.kind === 'layer' ? part.parts : []))) {
      if (content.kind !== 'live') continue;
      const { layerId, source } = content;
      gone.delete(layerId);
      this.#heldAs(layerId, source).follow(source, { width: size.width * scale, height: size.height * scale });
    }
    for (const layerId of gone) {
      this.#held.get(layerId)?.close();
      this.#held.delete(layerId);
    }
  }

  close(): void {
    this.hold([], 0);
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
      return { follow() {}, close() {} };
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

function openCamera(source: CameraSource, show: Show): Opened {
  const video = document.createElement('video');
  let hide: (() => void) | undefined;
  const close = playCamera(video, source, (isReady) => {
    hide?.();
    hide = isReady ? show(video) : undefined;
  });
  return { follow() {}, close };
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
