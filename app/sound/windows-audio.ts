import { Refusal } from '../shared/refusal.ts';

const NO_INPUT = 'Selected Windows input unavailable; Detect Inputs again';
const NO_DRIVER = 'Selected ASIO driver unavailable; Detect Inputs again';

/** The audio thread's end of a capture. Bytes travel as the `Uint8Array` members of a message. */
export type AudioPort = {
  post(message: unknown): void;
  onMessage(listener: (message: unknown) => void): void;
  onClosed(listener: () => void): void;
  close(): void;
};

/** Native capture of Windows and ASIO inputs. Idle: no capture program is installed, so there are no inputs. */
export class WindowsAudio {
  async list(): Promise<readonly unknown[]> {
    return [];
  }

  async probeAsio(_deviceId: unknown): Promise<unknown> {
    throw new Refusal(NO_DRIVER);
  }

  async panelAsio(_deviceId: unknown): Promise<true> {
    throw new Refusal(NO_DRIVER);
  }

  async start(_deviceId: unknown, _options: unknown): Promise<unknown> {
    throw new Refusal(NO_INPUT);
  }

  read(_token: string): unknown {
    throw new Refusal('Capture session expired');
  }

  attachPort(_token: string, _port: AudioPort, _onError: (text: string) => void, _running: boolean): void {
    throw new Refusal('Capture session unavailable');
  }

  setPortRunning(_token: string, _running: unknown): true {
    throw new Refusal('Capture transport unavailable');
  }

  stop(_token: string): true {
    return true;
  }

  close(): void {}
}
