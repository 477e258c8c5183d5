import { stopTracks } from '../../../shell/engine/live-track.ts';

type Return = {
  readonly destination: MediaStreamAudioDestinationNode;
  source?: MediaStreamAudioSourceNode;
  stream?: MediaStream;
};

/** What each guest hears: one stream for the whole call, so that what feeds it can change without a new offer. */
export class GuestReturnBuses {
  readonly #context: AudioContext;
  readonly #returns = new Map<string, Return>();

  constructor(context: AudioContext) {
    this.#context = context;
  }

  returnFor(guestId: string): MediaStream {
    return this.#of(guestId).destination.stream;
  }

  setReturnInput(guestId: string, stream: MediaStream | undefined): void {
    const heard = this.#of(guestId);
    if (heard.stream === stream) return;
    const plays = stream?.getAudioTracks().some(({ readyState }) => readyState === 'live');
    const source = stream && plays ? this.#context.createMediaStreamSource(stream) : undefined;
    // The new one first: the guest hears no gap.
    source?.connect(heard.destination);
    heard.source?.disconnect();
    Object.assign(heard, { source, stream });
  }

  remove(guestId: string): void {
    const heard = this.#returns.get(guestId);
    heard?.source?.disconnect();
    stopTracks(heard?.destination.stream);
    this.#returns.delete(guestId);
  }

  close(): void {
    for (const guestId of this.#returns.keys()) this.remove(guestId);
  }

  #of(guestId: string): Return {
    const heard = this.#returns.get(guestId) ?? { destination: this.#context.createMediaStreamDestination() };
    this.#returns.set(guestId, heard);
    return heard;
  }
}
