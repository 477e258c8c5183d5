/*
 * Holds the one broadcast session between the interface and the encoder helper, and turns
 * destinations into the outputs the helper understands. A start asks the helper's health first:
 * with dynamicOutputs it builds a supervisor that runs destinations apart, otherwise a single
 * session for all. Updates, diagnostics and stops then go to that session. A turn counter, raised
 * by start, stop and close, lets a start notice that it was overtaken while it waited.
 */
import type { EncoderHealthReply, EncoderOutput } from '../../../../shared/encoder-api.ts';
import { Refusal, refuseUnless } from '../../../../shared/refusal.ts';
import { tryAgain } from '../../../../shared/waiting.ts';
import type { Engine, EngineMaker } from '../../../shell/engines.ts';
import type { EncoderDestinationDiagnostics } from '../../model/delivery.ts';
import {
  destinationPublishUrl,
  hasUrlAndKey,
  isDestinationReady,
  type StreamDestination,
} from '../../model/destination.ts';
import { DestinationSupervisor } from './destination-supervisor.ts';
import type { EncoderSession, SessionRequest } from './session-request.ts';
import { SingleSession } from './single-session.ts';
import { asJson, createEncoderTransport, type EncoderTransport } from './transport.ts';

export type EncoderStartRequest = Omit<SessionRequest, 'outputs'> & {
  /** Asked right before any of them is called: one may have been taken out meanwhile. */
  readonly destinations: () => readonly StreamDestination[];
};

export type EncoderReadiness = { readonly ready: boolean; readonly message?: string };

function outputOf(destination: StreamDestination): EncoderOutput {
  const { id, name, resolution, bitrate } = destination;
  return { id, name, resolution, videoBitrate: bitrate, rtmpUrl: destinationPublishUrl(destination) };
}

/** The way to the encoder on this computer, with one session at most. Each fails with a sentence. */
export class EncoderClient implements Engine {
  readonly transport: EncoderTransport;
  #session: EncoderSession | undefined;
  /** Counts what ends a start that is still under way. */
  #turn = 0;

  constructor(transport: EncoderTransport) {
    this.transport = transport;
  }

  /** Done when media flows. */
  async start({ destinations, ...rest }: EncoderStartRequest): Promise<void> {
    this.#turn += 1;
    // Kept to be compared after the waits. If a second start raises the counter from 1 to 2 while
    // the first awaits health, the first finds 1 against 2 and gives up before it builds a
    // session.
    const turn = this.#turn;
    await this.#session?.stop();
    const health: EncoderHealthReply = await this.transport('/health');
    refuseUnless(turn === this.#turn, 'Encoder startup cancelled');
    const request = { ...rest, outputs: destinations().filter(hasUrlAndKey).map(outputOf) };
    refuseUnless(request.outputs.length > 0, 'No RTMP destination is ready');
    this.#session = health.dynamicOutputs
      ? new DestinationSupervisor(request, this.transport, health)
      : new SingleSession(request, this.transport);
    // The session is stored before it starts, so a stop during the start can reach it.
    await this.#session.start();
  }

  async updateDestinations(destinations: readonly StreamDestination[]): Promise<void> {
    refuseUnless(this.#session !== undefined, 'The live encoder session is not available');
    await this.#session.updateOutputs(destinations.filter(isDestinationReady).map(outputOf));
  }

  async status(): Promise<EncoderReadiness> {
    const { ok, encoderReady, encoderError }: EncoderHealthReply = await this.transport('/health');
    // Only an explicit false means a broken encoder. A reply without this field is judged by `ok`
    // alone.
    if (encoderReady === false) {
      const message = encoderError || 'The bundled media encoder could not start. Repair Corvellan Desktop.';
      return { ready: false, message };
    }
    return { ready: ok === true, message: ok ? 'Native encoder bridge ready' : 'Native encoder bridge unavailable' };
  }

  async stop(): Promise<void> {
    this.#turn += 1;
    const session = this.#session;
    this.#session = undefined;
    // With no session the order still goes out, since the helper may be running outputs this
    // client doesn't know of.
    await (session ? session.stop() : this.transport('/encoder/stop', asJson()));
  }

  diagnostics(): readonly EncoderDestinationDiagnostics[] {
    return this.#session?.diagnostics() ?? [];
  }

  /**
   * Unlike stop, this waits for nothing and sends nothing when there is no session.
   */
  close(): void {
    this.#turn += 1;
    void this.#session?.stop();
  }
}

export const encoderClient: EngineMaker<EncoderClient> = (_, { fetch }) =>
  new EncoderClient(createEncoderTransport(fetch));

/** A helper that was just started needs a moment. Fails with the last that was heard of it. */
export async function waitEncoderReady(
  probe: () => Promise<EncoderReadiness>,
  timeoutMs = 12_000,
  intervalMs = 600,
): Promise<EncoderReadiness> {
  try {
    return await tryAgain({ restMs: intervalMs, forMs: timeoutMs }, async () => {
      const readiness = await probe();
      // Throwing is what makes tryAgain go round again, and the message is what the caller sees if
      // time runs out.
      refuseUnless(readiness.ready, readiness.message || 'Local encoder is still starting');
      return readiness;
    });
  } catch (problem) {
    // A refusal already holds a readable sentence and passes through; other errors are replaced by
    // a general one.
    throw problem instanceof Refusal ? problem : new Refusal('Local encoder did not become ready');
  }
}
