import { cameraStreamCache } from '../../../video/engine/camera-streams.ts';
import { cameraNotice } from '../../../video/engine/network-camera.ts';

/** Knows whether the camera that is to be sent in place of Program has a picture yet, or still has. */
export class DirectCamera {
  #deviceId = '';
  #stream: MediaStream | undefined;
  #end: (() => void) | undefined;

  get hasPicture(): boolean {
    return this.#stream !== undefined && cameraNotice(this.#stream) === '';
  }

  /** Nothing is followed for an empty id. */
  follow(deviceId: string): void {
    if (deviceId === this.#deviceId) return;
    this.#deviceId = deviceId;
    this.#end?.();
    this.#stream = undefined;
    this.#end = deviceId
      ? cameraStreamCache.follow(deviceId, (stream) => {
          this.#stream = stream;
        })
      : undefined;
  }
}
