import { type CaptureBlock, type CapturePortMessage, MOST_UNACKNOWLEDGED } from '../../shared/native-capture.ts';
import { asRecord } from '../../shared/record.ts';

const PUMP_MS = 10;

/** The audio thread's end of a capture. */
export type AudioPort = {
  post(message: CapturePortMessage): void;
  onMessage(listener: (message: unknown) => void): void;
  onClosed(listener: () => void): void;
  close(): void;
};

export type CapturePump = {
  stop(): void;
  /** Whether the page's audio context runs. While it doesn't, sound is thrown away. */
  setRunning(running: boolean): void;
};

type Source = {
  read(): CaptureBlock;
  /** The port is gone, or the capture has failed. */
  stop(): void;
};

/** Pumps a capture's sound to the processor that plays it, as fast as that acknowledges it. */
export function attachAudioPort(
  source: Source,
  port: AudioPort,
  onError: (text: string) => void,
  running: boolean,
): CapturePump {
  const unacknowledged = new Set<unknown>();
  let isRunning = running;
  let sequence = 0;
  /** How often the sound had broken by the last message. Nothing: the next one follows a break anyway. */
  let breaks: number | undefined;

  function pump(): void {
    if (isRunning && unacknowledged.size >= MOST_UNACKNOWLEDGED) return;
    try {
      const { pcm, dropped, discontinuities } = source.read();
      if (!isRunning || pcm.length === 0) return;
      unacknowledged.add(++sequence);
      port.post({ pcm, reset: breaks !== dropped + discontinuities, sequence });
      breaks = dropped + discontinuities;
    } catch (problem) {
      port.post({ reset: true });
      onError((problem instanceof Error && problem.message.slice(0, 300)) || 'Native audio transport stopped');
      source.stop();
    }
  }

  const timer = setInterval(pump, PUMP_MS).unref();
  port.onClosed(source.stop);
  port.onMessage((message) => {
    const { ack, sequence } = asRecord(message);
    if (ack === true) unacknowledged.delete(Number.isInteger(sequence) ? sequence : [...unacknowledged][0]);
  });
  return {
    stop() {
      clearInterval(timer);
      port.close();
    },
    setRunning(running) {
      isRunning = running;
      breaks = undefined;
      unacknowledged.clear();
      port.post({ reset: true });
    },
  };
}
