type Shared = { readonly stream: Promise<MediaStream>; users: number };

/** One stream a camera, shared by every view of this window and stopped with the last one. */
export class CameraStreams {
  readonly #shared = new Map<string, Shared>();

  acquire(deviceId: string): { readonly stream: Promise<MediaStream>; readonly release: () => void } {
    const shared = this.#shared.get(deviceId) ?? { stream: openCamera(deviceId), users: 0 };
    this.#shared.set(deviceId, shared);
    shared.users += 1;
    let isHeld = true;
    const release = (): void => {
      if (!isHeld) return;
      isHeld = false;
      shared.users -= 1;
      if (shared.users > 0) return;
      this.#shared.delete(deviceId);
      shared.stream.then(
        (stream) => {
          for (const track of stream.getTracks()) track.stop();
        },
        () => {},
      );
    };
    // A camera that couldn't be opened is asked for anew by the next view.
    shared.stream.catch(() => {
      if (this.#shared.get(deviceId) === shared) this.#shared.delete(deviceId);
    });
    return { stream: shared.stream, release };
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
}

async function openCamera(deviceId: string): Promise<MediaStream> {
  const open = (width: number, height: number): Promise<MediaStream> =>
    navigator.mediaDevices.getUserMedia({
      video: { deviceId: { exact: deviceId }, width, height, frameRate: 30 },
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
