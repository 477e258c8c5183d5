import { refuseUnless } from '../../../shared/refusal.ts';
import { stopTracks } from '../../shell/engine/live-track.ts';
import type { AudioChannel } from '../model/channel.ts';
import { deviceOfSource, guestOfSource } from '../model/devices.ts';
import { MixMinusReturn } from './mix-minus.ts';
import type { MixerInput } from './mixer-input.ts';

type Patch = { readonly input: MixerInput; readonly node: AudioNode; readonly left: number; readonly right: number };
type Mix = Parameters<MixMinusReturn['update']>;

type World = {
  openDevice(deviceId: string): Promise<MixerInput>;
  /** Whether a channel's own device may be opened for it. */
  mayOpen(channelId: string): boolean;
  /** Inputs have come or gone. */
  changed(): void;
};

/** Holds the mixer's sources under the names that channels give them: `primary`, `device:<id>` and `guest:<id>`. */
export class MixerInputRouter {
  readonly #context: AudioContext;
  readonly #world: World;
  /** A native main input stands under two keys. */
  readonly #inputs = new Map<string, MixerInput>();
  readonly #opening = new Map<string, Promise<MixerInput>>();
  readonly #patches = new Map<string, Patch>();
  /** What each channel asked for last: an earlier wish that waited for its device gives way. */
  readonly #wishes = new Map<string, object>();
  readonly #returns = new Map<string, { readonly mix: MixMinusReturn; readonly stream: MediaStream }>();
  #closed = false;

  constructor(context: AudioContext, world: World) {
    this.#context = context;
    this.#world = world;
  }

  get(key: string): MixerInput | undefined {
    return this.#inputs.get(key);
  }

  needsReconnect(key: string): boolean {
    return !this.#inputs.get(key)?.alive;
  }

  /** Channels on the input that it replaces are silent until they are patched again. */
  install(key: string, input: MixerInput): void {
    if (this.#inputs.get(key) === input) return;
    this.#drop(key);
    this.#inputs.set(key, input);
    this.#world.changed();
  }

  remove(key: string): void {
    this.#drop(key);
    this.#world.changed();
    const guestId = guestOfSource(key) ?? '';
    const heard = this.#returns.get(guestId);
    heard?.mix.close();
    stopTracks(heard?.stream);
    this.#returns.delete(guestId);
  }

  /** All but the guests. */
  removeDevices(): void {
    for (const key of this.#inputs.keys()) if (guestOfSource(key) === undefined) this.remove(key);
  }

  /** Opens the device unless it is open. It stays so until the mixer stops: a scene may want it again at once. */
  async open(deviceId: string): Promise<MixerInput> {
    refuseUnless(!this.#closed, 'Mixer stopped');
    const key = `device:${deviceId}`;
    const known = this.#inputs.get(key);
    if (known?.alive) return known;
    const opening = this.#opening.get(key) ?? this.#openAs(key, deviceId).finally(() => this.#opening.delete(key));
    this.#opening.set(key, opening);
    return opening;
  }

  /** Opens the channel's own device where that is due. Nobody hears it before `patch`. */
  ready({ id, armed, inputSource }: AudioChannel): Promise<unknown> | undefined {
    const deviceId = deviceOfSource(inputSource);
    const isOut = armed && deviceId !== undefined && this.needsReconnect(inputSource);
    return isOut && this.#world.mayOpen(id) ? this.open(deviceId) : undefined;
  }

  /** Fails with a sentence when the channel's device isn't there; the previous input stays. */
  async patch(channel: AudioChannel, node: AudioNode): Promise<void> {
    const { id, armed, inputSource, inputIndex, mode } = channel;
    const wish = {};
    this.#wishes.set(id, wish);
    const opening = this.ready(channel);
    if (opening) await opening;
    if (this.#wishes.get(id) !== wish) return;

    const input = armed ? this.#inputs.get(inputSource) : undefined;
    if (!input || inputIndex < 0 || inputIndex >= input.count) return this.#unpatch(id);
    const [left, right] = [inputIndex, mode === 'stereo' ? Math.min(inputIndex + 1, input.count - 1) : inputIndex];
    const was = this.#patches.get(id);
    if (was?.input === input && was.node === node && was.left === left && was.right === right) return;
    this.#unpatch(id);
    input.connect(node, left, 0);
    input.connect(node, right, 1);
    this.#patches.set(id, { input, node, left, right });
  }

  /** The channel is gone. */
  forget(channelId: string): void {
    this.#wishes.delete(channelId);
    this.#unpatch(channelId);
  }

  /** What that guest hears. It follows the mix from then on. */
  mixMinus(guestId: string, ...mix: Mix): MediaStream {
    const heard = this.#returns.get(guestId) ?? this.#newReturn(guestId);
    heard.mix.update(...mix);
    return heard.stream;
  }

  updateReturns(...mix: Mix): void {
    for (const heard of this.#returns.values()) heard.mix.update(...mix);
  }

  close(): void {
    this.#closed = true;
    this.#wishes.clear();
    for (const guestId of this.#returns.keys()) this.remove(`guest:${guestId}`);
    for (const key of this.#inputs.keys()) this.#drop(key);
  }

  async #openAs(key: string, deviceId: string): Promise<MixerInput> {
    const input = await this.#world.openDevice(deviceId);
    if (this.#closed) input.close();
    refuseUnless(!this.#closed, 'Mixer stopped');
    this.install(key, input);
    return input;
  }

  #newReturn(guestId: string) {
    const mix = new MixMinusReturn(this.#context, guestId);
    const destination = this.#context.createMediaStreamDestination();
    mix.output.connect(destination);
    const heard = { mix, stream: destination.stream };
    this.#returns.set(guestId, heard);
    return heard;
  }

  #drop(key: string): void {
    const input = this.#inputs.get(key);
    this.#inputs.delete(key);
    if (!input || [...this.#inputs.values()].includes(input)) return;
    for (const [channelId, patch] of this.#patches) if (patch.input === input) this.#unpatch(channelId);
    input.close();
  }

  #unpatch(channelId: string): void {
    const patch = this.#patches.get(channelId);
    this.#patches.delete(channelId);
    patch?.input.disconnect(patch.node);
  }
}
