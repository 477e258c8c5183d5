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

/** A new name needs no new start. */
const sendsTheSame = (one: EncoderOutput, other: EncoderOutput): boolean =>
  one.rtmpUrl === other.rtmpUrl && one.resolution === other.resolution && one.videoBitrate === other.videoBitrate;

const reasonsOf = (links: readonly DestinationLink[]): string =>
  links.map(({ output, delivery }) => `${output.name}: ${withAdvice(delivery)}`).join('; ');

/** Runs every destination apart, so that one can fail, return, come or go while the others send. */
export class DestinationSupervisor implements EncoderSession {
  readonly #world: LinkWorld;
  readonly #links = new Map<string, DestinationLink>();
  /** One change of the list after the other. */
  #updates = Promise.resolve();
  readonly #next = new Alarm();
  #silentSince: number | undefined;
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
    };
  }

  diagnostics = () => this.#all.map((link) => link.diagnostics);

  /** One destination that takes media is enough. */
  async start(): Promise<void> {
    await this.updateOutputs(this.#world.request.outputs);
    const failed = this.#thatAre('failed');
    if (failed.length < this.#links.size) return this.#watchLater();
    await this.stop();
    throw new Refusal(reasonsOf(failed) || 'No destination accepted program media');
  }

  updateOutputs(outputs: readonly EncoderOutput[]): Promise<void> {
    const update = this.#updates.then(() => this.#update(outputs));
    this.#updates = update.catch(() => {});
    return update;
  }

  async stop(): Promise<void> {
    this.#isStopped = true;
    this.#next.stop();
    for (const link of this.#all) link.cancel();
    await this.#updates;
    await Promise.all(this.#all.map((link) => link.retire()));
    this.#links.clear();
  }

  get #all(): readonly DestinationLink[] {
    return [...this.#links.values()];
  }

  #thatAre(state: Delivery['state']): readonly DestinationLink[] {
    return this.#all.filter(({ delivery }) => delivery.state === state);
  }

  async #update(outputs: readonly EncoderOutput[]): Promise<void> {
    const wanted = new Map(outputs.map((output) => [output.id, output]));
    const areSound = wanted.size === outputs.length && outputs.every(({ id }) => encoderOutputId.test(id));
    refuseUnless(areSound, 'Destinations must have unique stable IDs');
    await Promise.all(
      [...this.#links].map(async ([id, link]) => {
        const output = wanted.get(id);
        if (output && sendsTheSame(output, link.output)) link.output = output;
        else await link.retire().then(() => this.#links.delete(id));
      }),
    );
    if (this.#isStopped) return;
    const fresh = outputs.filter(({ id }) => !this.#links.has(id)).map((one) => new DestinationLink(one, this.#world));
    for (const link of fresh) this.#links.set(link.output.id, link);
    this.#tellDeliveries();
    await Promise.all(fresh.map((link) => link.start()));
    this.#summarise();
  }

  #watchLater(): void {
    if (!this.#isStopped) this.#next.set(WATCH_MS, () => void this.#watch());
  }

  async #watch(): Promise<void> {
    // The answer may be older than one that starts meanwhile.
    const watched = this.#all.filter(({ delivery }) => delivery.state !== 'connecting');
    const outputs = await askOutputs(this.#world.transport);
    this.#silentSince = outputs ? undefined : (this.#silentSince ?? Date.now());
    if (this.#silentSince === undefined || Date.now() - this.#silentSince >= SILENCE_MS) {
      await Promise.all(watched.map((link) => link.check(outputs?.find(({ id }) => id === link.output.id))));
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
      this.#report(`${sending} of ${size} destination(s) sending; verify platform reception`, 'sending');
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
