import {
  DESTINATION_HEADER,
  type EncoderOutput,
  type EncoderOutputStatus,
  type EncoderStatusReply,
  encoderFailureMessage,
} from '../../../../shared/encoder-api.ts';
import { refuseUnless } from '../../../../shared/refusal.ts';
import { sentenceOf } from '../../../shell/engine/sentence-of.ts';
import { type Delivery, type EncoderDestinationDiagnostics, withAdvice } from '../../model/delivery.ts';
import { isHardwareEncoderFailure } from '../../model/encoder.ts';
import { isBelowRealTime } from '../../model/encoder-progress.ts';
import { MOST_RETRIES, type SessionRequest, startBody } from './session-request.ts';
import { type SenderWords, SliceSender } from './slice-sender.ts';
import { asJson, type EncoderTransport } from './transport.ts';

const GIVEN_UP = 'disable and re-enable this destination to retry';
const WAITING = 'it is tried again by itself';
const LAST_TRY = 'if its stream breaks off once more, disable and re-enable this destination';
/** For a server that is away: a router that starts anew would otherwise use all retries up before it is back. */
const AWAY_MS = 120_000;
/** By how many in a row came to nothing: a server may need 90 s to see that it has lost us, and refuses a second sender. */
const PAUSES_MS = [0, 10_000, 60_000];

const words: SenderWords = {
  late: 'No program media reached this destination within 15 seconds',
  behind: 'Destination cannot keep up with program media',
  failed: 'Program encoder failed',
  stopped: 'Program encoder stopped',
  refused: 'media delivery stopped',
  cancelled: 'Destination startup cancelled',
};

export type LinkWorld = {
  readonly request: SessionRequest;
  readonly transport: EncoderTransport;
  /** Empty where the browser can't record. */
  readonly mimeType: string;
  tell(link: DestinationLink, news: string, state: 'warning' | 'reconnecting'): void;
  /** One that was started sends now, or has failed. */
  settled(): void;
};

/** Nothing when the helper doesn't answer. */
export async function askOutputs(transport: EncoderTransport): Promise<readonly EncoderOutputStatus[] | undefined> {
  const reply: EncoderStatusReply | undefined = await transport('/encoder/status').catch(() => undefined);
  return reply && (reply.outputs ?? []);
}

/** The way to one destination: a recorder of its own, and an output at the helper. */
export class DestinationLink {
  output: EncoderOutput;
  readonly #world: LinkWorld;
  #sender: SliceSender | undefined;
  #operation = Promise.resolve();
  #delivery: Delivery = { state: 'connecting', reason: '' };
  /** Its reason, without what it advises. */
  #trouble = '';
  /** How often it broke off by a trouble of its own. What the console or the computer did is tried again without end. */
  #breaks = 0;
  /** Since the last of them: a line that stands still for a minute must not use up what the next one needs. */
  #tries = 0;
  #vainRetries = 0;
  #waitsSince: number | undefined;
  #forceSoftware = false;
  #hasSent = false;
  #isOurTrouble = false;
  #isRetired = false;

  constructor(output: EncoderOutput, world: LinkWorld) {
    this.output = output;
    this.#world = world;
  }

  get delivery(): Delivery {
    return this.#delivery;
  }

  get diagnostics(): EncoderDestinationDiagnostics {
    const { state } = this.#delivery;
    return {
      id: this.output.id,
      ...(this.#sender?.diagnostics ?? { pendingChunks: 0, recorderState: 'inactive', lastChunkAgeMs: 0 }),
      retries: this.#retries,
      failed: state === 'failed',
      busy: state === 'connecting',
      softwareFallback: this.#forceSoftware,
    };
  }

  /** Of the present break, or else of the broadcast, each break as one. */
  get #retries(): number {
    return this.#tries || this.#breaks;
  }

  /** Done when the last start has led to something: it sends, or has failed and said so. */
  get started(): Promise<void> {
    return this.#operation;
  }

  /** `before`: what has to end first. */
  start(before?: Promise<void>): void {
    // The reason stays: while it tries again, the operator still wants to know why.
    this.#delivery = { ...this.#delivery, state: 'connecting' };
    this.#operation = (async () => {
      await before;
      await this.#startWithFallback();
      if (!this.#isRetired) this.#world.settled();
    })();
  }

  /**
   * Looks at the helper's word on it, and starts it again if it must and may. `isOurTrouble`: whatever has happened to it
   * now is no fault of its own.
   */
  check(status: EncoderOutputStatus = {}, isOurTrouble = false): void {
    const { state, advice } = this.#delivery;
    if (this.#isRetired || state === 'connecting' || advice === GIVEN_UP) return;
    const { running = false, bytesReceived, diagnostic = '', isServerAway = false } = status;
    if (running && state !== 'failed' && this.#sender?.flows(bytesReceived)) {
      const isLastTry = this.#world.request.settings.reconnect && this.#retries >= MOST_RETRIES;
      const now = isBelowRealTime(diagnostic) ? 'slow' : 'sending';
      this.#delivery = { state: now, reason: '', ...(isLastTry && { advice: LAST_TRY }) };
      return;
    }
    this.#isOurTrouble ||= isOurTrouble || (state !== 'failed' && this.#sender?.isStarved === true);
    void this.#sender?.stop();
    // A line of progress alone explains nothing.
    const complaint = isServerAway ? 'Connection refused' : diagnostic.replace(/^frame=.*$/gm, '').trim();
    const silent = running ? 'Program media delivery stalled' : 'native encoder output stopped';
    const known = isServerAway ? '' : this.#trouble;
    const trouble = known || (complaint ? encoderFailureMessage(complaint, this.#hasSent) : silent);
    const fallsBack = !running && this.#fallBackFrom(diagnostic);
    const mayTry = this.#isOurTrouble || this.#retries < MOST_RETRIES;
    if (!fallsBack && (!this.#world.request.settings.reconnect || !mayTry)) {
      this.#fail(trouble, GIVEN_UP);
      return;
    }
    this.#waitsSince ??= performance.now();
    const pause = isServerAway ? AWAY_MS : (PAUSES_MS[this.#vainRetries] ?? PAUSES_MS.at(-1) ?? 0);
    if (!fallsBack && performance.now() - this.#waitsSince < pause) {
      this.#fail(trouble, WAITING);
      return;
    }
    this.#waitsSince = undefined;
    if (!this.#isOurTrouble) {
      if (this.#tries === 0) this.#breaks += 1;
      this.#tries += 1;
    }
    this.#vainRetries += 1;
    this.#delivery = { state: 'connecting', reason: trouble };
    const count = this.#isOurTrouble ? '' : ` (${this.#retries}/${MOST_RETRIES})`;
    this.#world.tell(this, `reconnecting${count}`, 'reconnecting');
    this.start();
  }

  /** Sends nothing more, from this moment on. Done when the helper has ended its output. */
  async retire(): Promise<void> {
    this.#isRetired = true;
    const sent = this.#sender?.stop();
    const wasStarting = this.#delivery.state === 'connecting';
    // Not after the last slice: on a dead line that takes ten seconds.
    await this.#endOutput();
    await this.#operation;
    // The order to start may have been under way.
    if (wasStarting) await this.#endOutput();
    await sent;
  }

  async #endOutput(): Promise<void> {
    await this.#world.transport('/encoder/output/stop', asJson({ id: this.output.id })).catch(() => {});
  }

  async #startWithFallback(): Promise<void> {
    try {
      await this.#connect();
      this.#delivery = { state: 'sending', reason: '' };
      this.#trouble = '';
      this.#vainRetries = 0;
      this.#tries = 0;
      this.#hasSent = true;
      this.#isOurTrouble = false;
    } catch (problem) {
      if (this.#isRetired) return;
      const status = (await askOutputs(this.#world.transport))?.find(({ id }) => id === this.output.id);
      if (this.#isRetired) return;
      if (!this.#fallBackFrom(status?.diagnostic)) {
        return this.#fail(sentenceOf(problem, this.#retries > 0 ? 'reconnect failed' : 'could not start'));
      }
      this.#world.tell(this, 'GPU encoder unavailable; starting the CPU fallback', 'reconnecting');
      await this.#startWithFallback();
    }
  }

  async #connect(): Promise<void> {
    const { request, transport, mimeType } = this.#world;
    const { output } = this;
    refuseUnless(mimeType !== '', 'This browser cannot encode a supported program format');
    // A slice of the old recording would spoil the new one.
    await this.#sender?.stop();
    refuseUnless(!this.#isRetired, words.cancelled);
    const settings = { ...request.settings, ...(this.#forceSoftware && { hardwareAcceleration: false }) };
    await transport('/encoder/output/start', startBody({ ...request, settings, outputs: [output] }, mimeType));
    refuseUnless(!this.#isRetired, words.cancelled);
    this.#sender = new SliceSender({
      stream: request.programStream,
      mimeType,
      videoBitrate: output.videoBitrate || settings.videoBitrate,
      audioBitrate: settings.audioBitrate,
      transport,
      headers: { [DESTINATION_HEADER]: output.id },
      words,
      onProblem: (reason, isOurs) => {
        this.#isOurTrouble = isOurs;
        this.#fail(reason);
      },
    });
    const problem = await this.#sender.started;
    // The helper names a server that lets nobody in before that: what came so late was held up in this computer.
    this.#isOurTrouble ||= problem === words.late;
    refuseUnless(problem === '', problem);
  }

  /** Whether the log blames the graphics card, and the next start is the first without it. */
  #fallBackFrom(diagnostic: string | undefined): boolean {
    const mayFallBack = this.#world.request.settings.hardwareAcceleration && !this.#forceSoftware;
    if (!mayFallBack || !isHardwareEncoderFailure(diagnostic)) return false;
    this.#forceSoftware = true;
    return true;
  }

  #fail(reason: string, advice?: string): void {
    this.#trouble = reason;
    this.#delivery = { state: 'failed', reason, advice };
    this.#world.tell(this, withAdvice(this.#delivery), 'warning');
  }
}
