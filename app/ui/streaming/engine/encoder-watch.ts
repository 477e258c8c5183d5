import type { EncoderOutputStatus } from '../../../shared/encoder-api.ts';
import { poll, tryAgain, wait } from '../../../shared/waiting.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import type { Shell } from '../../shell/shell.ts';
import type { State } from '../../state.ts';
import { isDestinationReady, type StreamDestination } from '../model/destination.ts';
import type { StreamingState } from '../model/streaming-state.ts';
import { changeStreaming } from '../operations/change-streaming.ts';
import { streamPipelineInUse } from '../operations/in-use.ts';
import { askOutputs } from './encoder/destination-link.ts';
import type { EncoderClient } from './encoder/encoder-client.ts';
import { noteInWindow } from './window-note.ts';

const POLL_MS = 5000;
/** The encoder starts with the program, and answers a moment after the console stands. */
const START_MS = 5000;
const START_PAUSE_MS = 250;
/** Long enough for a key to be typed to its end. */
const EDIT_PAUSE_MS = 800;

/** A busy console sends nothing for seconds, and is no lost one. */
const QUIET_MS = 12_000;

/** Stands until somebody presses Go Live, or Stop. */
const STREAM_LOST = 'The stream ended with the console’s last page. Press Go Live to go on.';

const notReady = (encoderStatus: string) => ({ encoderReady: false, encoderStatus });

async function readiness(encoder: Pick<EncoderClient, 'status'>, forMs: number): Promise<Partial<StreamingState>> {
  try {
    const { ready, message } = await tryAgain({ restMs: START_PAUSE_MS, forMs }, () => encoder.status());
    if (!ready) return notReady(message || 'Native encoder unavailable');
    const encoderStatus = 'Encoder ready / Go Live starts video and audio automatically';
    return { encoderReady: true, encoderStatus };
  } catch {
    return notReady('Local encoder offline. Use Update Corvellan Desktop; no stream has been sent.');
  }
}

/** What makes asking worthwhile again. Nothing while there is no reason to ask. */
function reasonToAsk(state: State): string | undefined {
  const { live, starting, destinations, settings } = state.streaming;
  if (live || starting || !streamPipelineInUse(state)) return undefined;
  return `${destinations.filter(isDestinationReady).length} ${settings.encoder}`;
}

/** Knows before Go Live is pressed whether the encoder is there. Ends with the returned function. */
export function pollEncoderReadiness(shell: Shell, encoder: Pick<EncoderClient, 'status'>): () => void {
  let stop: (() => void) | undefined;
  let asking = false;
  const startsUntil = Date.now() + START_MS;

  async function ask(): Promise<void> {
    // Also of a poll that began anew meanwhile.
    if (asking) return;
    asking = true;
    const found = await readiness(encoder, startsUntil - Date.now());
    asking = false;
    if (!stop) return;
    // Only the encoder's return solves an error: why Go Live failed must stand until somebody has read it.
    const { encoderReady, lastError } = shell.state.streaming;
    const isSolved = found.encoderReady && !encoderReady && lastError !== STREAM_LOST;
    shell.run(changeStreaming, { ...found, ...(isSolved && { lastError: '' }) });
  }

  function restart(reason: string | undefined): void {
    stop?.();
    stop = reason === undefined ? undefined : poll(POLL_MS, ask);
  }

  restart(reasonToAsk(shell.state));
  const end = shell.watch(reasonToAsk, restart);
  return () => {
    end();
    restart(undefined);
  };
}

/** Whether the encoder holds a stream that gets nothing more. In another browser of this computer it may go on. */
async function holdsLostStream({ transport }: Pick<EncoderClient, 'transport'>): Promise<boolean> {
  const running = async () => (await askOutputs(transport))?.filter((output) => output.running) ?? [];
  const before = await running();
  if (before.length === 0) return false;
  await wait(QUIET_MS);
  const outputs = await running();
  const isQuiet = ({ id, bytesReceived }: EncoderOutputStatus) =>
    before.some((one) => one.id === id && one.bytesReceived === bytesReceived);
  return outputs.length > 0 && outputs.every(isQuiet);
}

/**
 * A console that is loaded again in the middle of a service sends nothing any more. Its window has noted that it did,
 * until the stream is stopped or runs again. A new window learns it from the encoder, which waits half a minute for more.
 */
export function tellOfLostStream(shell: Shell, encoder: Pick<EncoderClient, 'transport'>): () => void {
  let isOver = false;
  const tell = () => {
    const { live, starting } = shell.state.streaming;
    if (live || starting || isOver) return;
    shell.run(changeStreaming, { status: STREAM_LOST, lastError: STREAM_LOST });
    shell.say(STREAM_LOST);
  };
  const note = noteInWindow(shell, 'stream', (state) => (isSendingOrLost(state) ? 'on' : ''));
  if (note.left) tell();
  else void holdsLostStream(encoder).then((isLost) => isLost && tell());
  return () => {
    isOver = true;
    note.end();
  };
}

/** The encoder still holds what a lost page has sent, and the platform shows its last picture. */
export const isSendingOrLost = ({ streaming: { live, starting, lastError } }: State): boolean =>
  live || starting || lastError === STREAM_LOST;

/**
 * Adds and drops destinations of the running stream as they are edited: one that is taken off air at once, whatever is
 * being typed. Ends with the returned function.
 */
export function followDestinationsWhileLive(
  shell: Shell,
  encoder: Pick<EncoderClient, 'updateDestinations'>,
): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let known = shell.state.streaming.destinations;
  /** Those that the encoder sends to. */
  let onAir: readonly StreamDestination[] = [];

  async function send(destinations: readonly StreamDestination[]): Promise<void> {
    const own = timer;
    onAir = destinations.filter(isDestinationReady);
    try {
      await encoder.updateDestinations(destinations);
    } catch (problem) {
      // The start tells itself how it went, and a stream that runs is told of all changes once more.
      if (timer !== own || shell.state.streaming.starting) return;
      const status = sentenceOf(problem, 'Destination change failed; existing feeds continue');
      shell.run(changeStreaming, { status, health: 'warning' });
    }
  }

  function cancel(): void {
    clearTimeout(timer);
    timer = undefined;
  }

  const end = shell.watch(
    ({ streaming }) => streaming,
    ({ live, starting, destinations }, before) => {
      if (!live && !starting) return cancel();
      // The encoder was started with the list as it stood when Go Live was pressed.
      if (!before.live && !before.starting) {
        known = destinations;
        onAir = destinations.filter(isDestinationReady);
      }
      if (destinations === known) return;
      const staying = onAir.filter(({ id }) => destinations.some((one) => one.id === id && one.enabled));
      if (staying.length < onAir.length) void send(staying);
      if (!live) return;
      known = destinations;
      cancel();
      timer = setTimeout(() => void send(shell.state.streaming.destinations), EDIT_PAUSE_MS);
    },
  );
  return () => {
    end();
    cancel();
  };
}
