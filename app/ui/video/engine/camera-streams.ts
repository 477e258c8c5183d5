import { stopTracks } from '../../shell/engine/live-track.ts';
import { isPtzDeviceId } from '../model/video-device.ts';
import { type OpenCamera, openNetworkCameraStream } from './network-camera.ts';

type Shared = { readonly opening: Promise<OpenCamera>; stream?: MediaStream; users: number };

/** One stream a camera, shared by every view of this window and stopped with the last one. */
export class CameraStreams {
  readonly #shared = new Map<string, Shared>();

  acquire(deviceId: string): { readonly stream: Promise<MediaStream>; readonly release: () => void } {
    const known = this.#shared.get(deviceId);
    // The stream of a camera that was unplugged has ended for good.
    const shared = known && known.stream?.active !== false ? known : this.#open(deviceId);
    shared.users += 1;
    let isHeld = true;
    const release = (): void => {
      if (!isHeld) return;
      isHeld = false;
      shared.users -= 1;
      // Not at once: a view that takes another's place in the same moment finds the camera running.
      shared.opening.then(
        (camera) => shared.users === 0 && this.#close(deviceId, shared, camera),
        () => {},
      );
    };
    return { stream: shared.opening.then(({ stream }) => stream), release };
  }

  /** Tells the camera's stream once it is open, unless the returned function was called before. */
  follow(deviceId: string, listener: (stream: MediaStream) => void): () => void {
    const { stream, release } = this.acquire(deviceId);
    let isWanted = true;
    stream.then(
      (opened) => isWanted && listener(opened),
      () => {},
    );
    return () => {
      isWanted = false;
      release();
    };
  }

  #open(deviceId: string): Shared {
    const shared: Shared = { opening: openCamera(deviceId), users: 0 };
    this.#shared.set(deviceId, shared);
    shared.opening.then(
      ({ stream }) => Object.assign(shared, { stream }),
      // A camera that couldn't be opened is asked for anew by the next view.
      () => this.#close(deviceId, shared),
    );
    return shared;
  }

  #close(deviceId: string, shared: Shared, camera?: OpenCamera): void {
    if (this.#shared.get(deviceId) === shared) this.#shared.delete(deviceId);
    camera?.stop?.();
    stopTracks(camera?.stream);
  }
}

async function openCamera(deviceId: string): Promise<OpenCamera> {
  if (isPtzDeviceId(deviceId)) return openNetworkCameraStream(deviceId);
  const open = async (width: number, height: number): Promise<OpenCamera> => ({
    stream: await navigator.mediaDevices.getUserMedia({
      video: { deviceId: { exact: deviceId }, width, height, frameRate: 30 },
    }),
  });
  try {
    return await open(1920, 1080);
  } catch (problem) {
    // Somebody has said no: a smaller picture would only ask them again.
    if (problem instanceof DOMException && problem.name === 'NotAllowedError') throw problem;
    return open(1280, 720);
  }
}

export const cameraStreamCache = new CameraStreams();
