import { playCamera } from '../../../program/media/play-camera.ts';
import { cameraNotice } from '../../../video/engine/network-camera.ts';

/** One camera, from the moment that it was chosen. */
class Followed {
  readonly deviceId: string;
  /** Lets go of it. */
  readonly end: () => void;
  /** On no page. A camera is open a while before its first frame comes, and viewers would see black until then. */
  readonly #video = document.createElement('video');
  #hasFrame = false;

  constructor(deviceId: string) {
    this.deviceId = deviceId;
    this.end = playCamera(this.#video, { deviceId, captureId: '', isWordless: true }, (isReady) => {
      this.#hasFrame = isReady;
    });
  }

  get hasPicture(): boolean {
    const { srcObject } = this.#video;
    return this.#hasFrame && srcObject instanceof MediaStream && cameraNotice(srcObject) === '';
  }
}

/** The camera that is sent in place of Program. */
export class DirectCamera {
  #chosen: Followed | undefined;
  /** Sent until the chosen one has a picture: between two cameras, viewers would see Program flash up. */
  #before: Followed | undefined;

  /** Nothing is followed for an empty id. */
  follow(deviceId: string): void {
    if (deviceId === (this.#chosen?.deviceId ?? '')) return;
    const last = [this.#chosen, this.#before];
    this.#chosen = deviceId ? new Followed(deviceId) : undefined;
    this.#before = deviceId ? last.find((one) => one?.hasPicture) : undefined;
    for (const one of last) if (one !== this.#before) one?.end();
  }

  /** The id of the camera to send. Nothing while there is no picture. */
  next(): string | undefined {
    if (this.#chosen?.hasPicture) {
      this.#before?.end();
      this.#before = undefined;
    }
    return [this.#chosen, this.#before].find((one) => one?.hasPicture)?.deviceId;
  }
}
