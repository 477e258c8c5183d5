import { type EncoderHealthReply, type EncoderOutput, encoderOutputId } from '../../../../shared/encoder-api.ts';
import { Refusal, refuseUnless } from '../../../../shared/refusal.ts';
import { Alarm } from '../../../../shared/waiting.ts';
import { type Delivery, type EncoderSendState, withAdvice } from '../../model/delivery.ts';
import { streamMimeType } from '../recorder-types.ts';
import { askOutputs, DestinationLink, type LinkWorld } from './destination-link.ts';
import { type EncoderSession, type SessionRequest, TOO_SLOW, WATCH_MS } from './session-request.ts';
import type { EncoderTransport } from './transport.ts';

/** One late answer must not cut a sound stream, nor a helper that is starting again use up the retries. */
const SILENCE_MS = 12_000;
/** Between two looks: the computer slept, or the page stood still. */
const GAP_MS = 10_000;
/** Within which a line that broke meanwhile shows that it did. */
const AFTER_GAP_MS = 60_000;

/** A new name needs no new start. */
const sendsTheSame = (one: EncoderOutput, other: EncoderOutput): boolean =>
  one.rtmpUrl === other.rtmpUrl && one.resolution === other.resolution && one.videoBitrate === other.videoBitrate;

const reasonsOf = (links: readonly DestinationLink[]): string =>
  links.map(({ output, delivery }) => `${output.name}: ${withAdvice(delivery)}`).join('; ');

/** Runs every destination apart, so that one can fail, return, come or go while the others send. */
export class DestinationSupervisor implements EncoderSession {
  readonly #world: LinkWorld;
  readonly #links = new Map<string, DestinationLink>();
  /** By id: done when nothing of those that left is sent any more. A server takes one sender for a key. */
  readonly #leaving = new Map<string, Promise<void>>();
  readonly #next = new Alarm();
  #silentSince: number | undefined;
  /** By the wall clock, which goes on while the computer sleeps. */
  #lookedAt = 0;
  #excusedUntil = 0;
  #isStopped = false;

  constructor(request: SessionRequest, transport: EncoderTransport, health: EncoderHealthReply) {
    this.#world = {
      request,
      transport,
      mimeType: streamMimeType(health.inputContainers),
      tell: (link, news, state) => {
        const othersGoOn = this.#all.some((other) => other !== link && other.delivery.state !== 'failed');
        this.#report(`${link.output.name}: ${news}${othersGoOn ? '. Other destinations continue.' : ''}`, state);
      },
      settled: () => this.#summarise(),
    };
  }

  diagnostics = () => this.#all.map((link) => link.diagnostics);

  /** One destination that takes media is enough: the others come when their servers let them in. */
  async start(): Promise<void> {
    const links = this.#follow(this.#world.request.outputs);
    const first = links.map(async (link) => {
      await link.started;
      refuseUnless(link.delivery.state === 'sending', link.delivery.reason);
    });
    try {
      await Promise.any(first);
    } catch {
      const reasons = reasonsOf(this.#all);
      await this.stop();
      throw new Refusal(reasons || 'No destination accepted program media');
    }
    this.#watchLater();
  }

  async updateOutputs(outputs: readonly EncoderOutput[]): Promise<void> {
    this.#follow(outputs);
    this.#summarise();
  }

  async stop(): Promise<void> {
    this.#isStopped = true;
    this.#next.stop();
    for (const link of this.#all) this.#retire(link);
    await Promise.all(this.#leaving.values());
  }

  get #all(): readonly DestinationLink[] {
    return [...this.#links.values()];
  }

  #thatAre(state: Delivery['state']): readonly DestinationLink[] {
    return this.#all.filter(({ delivery }) => delivery.state === state);
  }

  /** Ends what has left the list, and gives those that it starts. Nobody waits for a server that another one needs. */
  #follow(outputs: readonly EncoderOutput[]): readonly DestinationLink[] {
    const wanted = new Map(outputs.map((output) => [output.id, output]));
    const areSound = wanted.size === outputs.length && outputs.every(({ id }) => encoderOutputId.test(id));
    refuseUnless(areSound, 'Destinations must have unique stable IDs');
    if (this.#isStopped) return [];
    for (const link of this.#all) {
      const output = wanted.get(link.output.id);
      if (output && sendsTheSame(output, link.output)) link.output = output;
      else this.#retire(link);
    }
    const fresh = outputs.filter(({ id }) => !this.#links.has(id)).map((one) => new DestinationLink(one, this.#world));
    for (const link of fresh) {
      this.#links.set(link.output.id, link);
      link.start(this.#leaving.get(link.output.id));
    }
    this.#tellDeliveries();
    return fresh;
  }

  #retire(link: DestinationLink): void {
    this.#links.delete(link.output.id);
    this.#leaving.set(link.output.id, link.retire());
  }

  #watchLater(): void {
    this.#lookedAt = Date.now();
    if (!this.#isStopped) this.#next.set(WATCH_MS, () => void this.#watch());
  }

  async #watch(): Promise<void> {
    // The answer may be older than one that starts meanwhile.
    const watched = this.#all.filter(({ delivery }) => delivery.state !== 'connecting');
    const outputs = await askOutputs(this.#world.transport);
    // Only now: the page may have stood still while it asked.
    const now = Date.now();
    if (now - this.#lookedAt > GAP_MS) this.#excusedUntil = now + AFTER_GAP_MS;
    this.#silentSince = outputs ? undefined : (this.#silentSince ?? performance.now());
    if (this.#silentSince === undefined || performance.now() - this.#silentSince >= SILENCE_MS) {
      for (const link of watched) {
        const status = outputs?.find(({ id }) => id === link.output.id);
        // An encoder that was started anew knows none of them.
        link.check(status, now < this.#excusedUntil || (outputs !== undefined && !status));
      }
    }
    if (this.#links.size > 0) this.#summarise();
    this.#watchLater();
  }

  #summarise(): void {
    const [failed, slow, { size }] = [this.#thatAre('failed'), this.#thatAre('slow'), this.#links];
    if (failed.length > 0) this.#report(reasonsOf(failed), 'warning');
    else if (slow.length > 0) {
      const advice = 'encoder is below real-time speed. Lower resolution or turn off simultaneous recording.';
      this.#report(`${slow.map(({ output }) => output.name).join(', ')}: ${advice}`, 'warning', TOO_SLOW);
    } else if (size > 0) {
      const sending = this.#thatAre('sending').length;
      const told = `${sending} of ${size} destination(s) sending; verify platform reception`;
      this.#report(told, sending > 0 ? 'sending' : 'reconnecting');
    } else this.#report('No destinations enabled. Program remains ready for another destination.', 'warning');
  }

  #report(message: string, state: EncoderSendState, news?: string): void {
    if (this.#isStopped) return;
    this.#tellDeliveries();
    this.#world.request.onStatus(message, state, news);
  }

  #tellDeliveries(): void {
    this.#world.request.onDeliveries(Object.fromEntries(this.#all.map((link) => [link.output.id, link.delivery])));
  }
}
