import type { GuestMember } from '../../../../shared/guest-room.ts';
import type { Loose } from '../../../../shared/record.ts';
import { Refusal, refuseUnless } from '../../../../shared/refusal.ts';
import { tryAgain } from '../../../../shared/waiting.ts';
import { audioDevices } from '../../../mixer/engine/audio-devices.ts';
import { mixerEngine } from '../../../mixer/engine/mixer.ts';
import { followGuests } from '../../../program/engine/follow-guests.ts';
import { guestShare } from '../../../program/media/guest-share/guest-share.ts';
import type { Area } from '../../../shell/area.ts';
import { RelayRefusal } from '../../../shell/engine/ask-relay.ts';
import { storeWriter } from '../../../shell/engine/store-writer.ts';
import type { Engine, EngineMaker, Engines } from '../../../shell/engines.ts';
import type { Shell } from '../../../shell/shell.ts';
import { Signal } from '../../../shell/signal.ts';
import { Status } from '../../../shell/status.ts';
import { accountStorageKey } from '../../../shell/stored.ts';
import type { ColorSettings } from '../../../video/model/treatment.ts';
import type { GuestLayout } from '../../model/guests.ts';
import type { GuestsSection } from '../../model/guests-section.ts';
import { changeStreaming } from '../../operations/change-streaming.ts';
import { streamAudio } from '../stream-audio.ts';
import { GuestCalls, type GuestOutlets } from './guest-calls.ts';
import { type GuestRoom, guestInviteUrl, guestRoomRequest } from './guest-room.ts';
import { callOf, noGuestRoom } from './guest-room-sight.ts';
import { pollGuestRoom } from './room-poll.ts';

const LOST_AFTER_FAILURES = 3;

/** The id of the open room, for the page that comes after this one. Empty: there is none. */
type KeptRoom = { read(): string; write(id: string): void };

export const CREATE_A_ROOM = 'Create a guest room to invite people by link.';

/** Holds the guest room, whatever workspace is in front. Its buttons never fail: they say how it went in the status. */
export class GuestHost implements Engine {
  readonly sight = new Signal(noGuestRoom);
  readonly status = new Status(CREATE_A_ROOM);
  readonly calls: GuestCalls;
  readonly #shell: Shell;
  readonly #fetch: typeof globalThis.fetch;
  readonly #kept: KeptRoom;
  /** The guests of the page before: they are called again once the room tells who is there. */
  #isResumed = false;
  #stopPolling: (() => void) | undefined;
  #isClosed = false;

  constructor(fetch: typeof globalThis.fetch, kept: KeptRoom, outlets: GuestOutlets) {
    this.#kept = kept;
    this.#shell = outlets.shell;
    this.#fetch = fetch;
    this.calls = new GuestCalls(outlets, {
      ask: (action, fields) => this.#ask(action, fields),
      tell: (sentence) => this.status.say(sentence),
      report: (sentence) => this.#report(sentence),
      broken: (guest) => void this.#callBack(guest),
      changed: () => {
        this.sight.change({ calls: this.calls.all.map(callOf) });
        this.#keepLooks();
      },
    });
  }

  createRoom(): Promise<boolean> {
    return this.#act(async () => {
      const room = await guestRoomRequest<GuestRoom>(this.#fetch, { action: 'create' });
      if (this.#isClosed) return undefined;
      this.#enter(room);
      this.#shell.run(changeStreaming, { guestLooks: { layout: this.sight.get().layout, guests: [] } });
      return 'Room ready. Copy the invitation link and send it to your guests.';
    });
  }

  /** The room that an earlier page of this console has left open. Its guests wait there for a call. */
  async resumeRoom(): Promise<void> {
    const id = this.#kept.read();
    if (!id || this.sight.get().room) return;
    try {
      const room = await tryAgain(
        { restMs: 2000, tries: 5 },
        () => guestRoomRequest<GuestRoom>(this.#fetch, { action: 'resume', room: id }),
        // With a refusal the room has ended, or was another account's.
        (problem) => !(problem instanceof RelayRefusal),
      );
      if (this.#isClosed || this.sight.get().room) return;
      this.setLayout(this.#shell.state.streaming.guestLooks.layout);
      this.#enter(room);
      this.#isResumed = true;
      this.status.say('The guest room is open still.');
    } catch (problem) {
      if (problem instanceof RelayRefusal) this.#kept.write('');
    }
  }

  endRoom(): Promise<boolean> {
    return this.#act(async () => {
      await this.#ask('close');
      this.#kept.write('');
      this.#leaveRoom();
      return 'Room ended. All guests disconnected and the old link is closed.';
    });
  }

  replaceInvitation(): Promise<boolean> {
    return this.#act(async () => {
      const { invite, reach } = await this.#ask<Pick<GuestRoom, 'invite' | 'reach'>>('rotate');
      const { room } = this.sight.get();
      if (room) this.#showRoom({ ...room, invite, reach });
      return room && 'Invitation replaced. The old link no longer admits new guests.';
    });
  }

  previewGuest({ id, name }: GuestMember): Promise<boolean> {
    return this.#act(async () => {
      const { room } = this.sight.get();
      if (!room) return undefined;
      await this.calls.previewGuest(id, room.iceServers, () => this.sight.get().room?.id === room.id);
      return this.calls.get(id) && `${name} is connecting backstage. Bring on air when ready.`;
    });
  }

  toggleGuestLive({ id, name }: GuestMember): Promise<boolean> {
    return this.#act(async () => {
      const live = !this.calls.get(id)?.live;
      await this.setGuestLive(id, live);
      if (live) return `${name} added to the live stream.`;
      return this.calls.get(id)?.backgroundLive
        ? `${name} left the guests’ grid, and is still on air as the background.`
        : `${name} removed from the live stream; still backstage.`;
    });
  }

  /** For phones and agents, who are told of a failure themselves. A guest is told before they are seen. */
  async setGuestLive(guestId: string, live: boolean): Promise<void> {
    const entry = this.calls.get(guestId);
    if (!entry?.isReady) throw new Refusal('Guest is not connected');
    if (entry.live === live) return;
    await this.calls.announce(entry, live);
    refuseUnless(this.calls.get(guestId) === entry && entry.isReady, 'Guest disconnected before the change');
    entry.live = live;
    this.calls.publishGuests();
  }

  /** Takes everybody off air at once, and tells them afterwards: it must work without the service. */
  returnToCamera(): Promise<boolean> {
    return this.#act(async () => {
      const onAir = this.calls.all.filter(({ live }) => live);
      for (const entry of onAir) entry.live = false;
      this.calls.publishGuests();
      const told = await Promise.allSettled(onAir.map((entry) => this.calls.announce(entry, false)));
      return told.every(({ status }) => status === 'fulfilled')
        ? 'Camera/program restored. Guests remain connected backstage, ready to bring on air again.'
        : 'Camera/program restored. Some guest status updates failed; guests remain off air locally. Retry when the connection returns.';
    });
  }

  removeGuest({ id, name }: GuestMember): Promise<boolean> {
    return this.#act(async () => {
      await this.#ask('state', { guest: id, state: 'removed' });
      this.calls.disconnectGuest(id);
      this.sight.change({ members: this.sight.get().members.filter((member) => member.id !== id) });
      return `${name} was disconnected.`;
    });
  }

  treatGuest(guestId: string, part: ColorSettings): void {
    const entry = this.calls.get(guestId);
    entry?.treat({ ...entry.colors, ...part });
    this.calls.publishGuests();
  }

  setLayout(layout: GuestLayout): void {
    this.sight.change({ layout });
    this.#keepLooks({ layout });
  }

  /** The service isn't told: the room ends there when its host has been silent for long. */
  close(): void {
    this.#isClosed = true;
    this.#leaveRoom();
    this.calls.close();
  }

  /** Also of who has dropped out, and may come back: backstage, as after any call. */
  #keepLooks(change: Partial<GuestsSection> = {}): void {
    const { guestLooks } = this.#shell.state.streaming;
    const looks = this.calls.looks.map((one) => ({ ...one, live: false }));
    const others = guestLooks.guests.filter(({ id }) => !looks.some((one) => one.id === id));
    this.#shell.run(changeStreaming, { guestLooks: { ...guestLooks, guests: [...others, ...looks], ...change } });
  }

  /** A failure is told whatever was said meanwhile: somebody may be on air still. */
  #act(work: () => Promise<string | undefined>): Promise<boolean> {
    const failure = 'Guest action failed';
    const told = (problem: unknown) => {
      this.status.fail(problem, failure);
      throw new Refusal(this.status.get().text);
    };
    return this.status.attempt(() => work().catch(told), failure);
  }

  #ask<Reply>(action: string, fields?: Loose): Promise<Reply> {
    return guestRoomRequest(this.#fetch, { action, room: this.sight.get().room?.id, ...fields });
  }

  #enter(room: GuestRoom): void {
    this.#leaveRoom();
    this.#showRoom(room);
    this.#kept.write(room.id);
    this.#shell.run(changeStreaming, { guestRoomOpen: true });
    // It outlasts a replaced invitation, and its cursor with it: an answer that is applied twice drops its guest.
    this.#stopPolling = pollGuestRoom(this.#fetch, room.id, {
      signal: (signal) => this.calls.hear(signal),
      listed: (guests) => this.#list(guests),
      failed: (problem, times) => this.#pollFailed(problem, times),
    });
  }

  #showRoom(room: GuestRoom): void {
    this.sight.change({
      room: { ...room, link: guestInviteUrl(room.reach.origin, { room: room.id, invite: room.invite }) },
    });
  }

  #leaveRoom(): void {
    this.#stopPolling?.();
    this.#isResumed = false;
    this.calls.disconnectAllGuests();
    this.sight.change({ room: undefined, members: [], service: 'answering' });
    this.#shell.run(changeStreaming, { guestRoomOpen: false });
  }

  #list(members: readonly GuestMember[]): void {
    const before = this.sight.get();
    if (before.service !== 'answering') this.status.say('Guest room connection restored.');
    this.sight.change({ members, service: 'answering' });
    if (this.#isResumed) return void this.#callAgain(members);
    for (const { id, name } of before.members) {
      if (members.some((member) => member.id === id)) continue;
      this.calls.disconnectGuest(id);
      this.#report(`${name} has left the guest room.`);
    }
    for (const { id, name, generation, isBack } of members) {
      // Their new page answers no call to the one before.
      if (isBack && this.calls.get(id)?.member.generation === generation) this.calls.disconnectGuest(id);
      const known = before.members.find((member) => member.id === id);
      if (!known || (isBack && !known.isBack)) this.#report(`${name} is waiting backstage.`);
    }
  }

  /** Backstage, as after any call: who is seen is the operator's to say. */
  async #callAgain(members: readonly GuestMember[]): Promise<void> {
    this.#isResumed = false;
    const { room } = this.sight.get();
    const called = members.filter(({ generation }) => generation > 0);
    if (!room || called.length === 0) return;
    const isWanted = () => this.sight.get().room?.id === room.id;
    const missed: string[] = [];
    for (const { id, name } of called) {
      await this.calls.previewGuest(id, room.iceServers, isWanted).catch(() => missed.push(name));
      if (!isWanted()) return;
    }
    this.#report(
      missed.length > 0
        ? `${missed.join(', ')} could not be called again. Press Reconnect.`
        : `Called again: ${called.map(({ name }) => name).join(', ')}. Bring on air when ready.`,
    );
  }

  /** The guest's page answers once it has a line again. */
  async #callBack({ id }: GuestMember): Promise<void> {
    const { room } = this.sight.get();
    if (!room) return;
    const isWanted = () => this.sight.get().room?.id === room.id;
    // Whoever has left meanwhile is told of by the next poll.
    await this.calls.previewGuest(id, room.iceServers, isWanted).catch(() => {});
  }

  #pollFailed(problem: unknown, times: number): void {
    const sentence = problem instanceof Refusal ? problem.message : 'Guest room connection lost';
    if (problem instanceof RelayRefusal && problem.ended) {
      this.#kept.write('');
      this.#leaveRoom();
      this.#report(sentence);
      return;
    }
    this.status.fail(sentence);
    this.sight.change({ service: times < LOST_AFTER_FAILURES ? 'faltering' : 'lost' });
    if (times < LOST_AFTER_FAILURES || this.calls.all.length === 0) return;
    this.calls.disconnectAllGuests();
    this.#shell.say('Guest service connection lost. Guests were taken off air.');
  }

  #report(sentence: string): void {
    this.status.say(sentence);
    this.#shell.say(sentence);
  }
}

export const guestHost: EngineMaker<GuestHost> = (shell, { fetch, storage }, engines) => {
  const key = accountStorageKey('corvellan-guest-room-v1', shell.account.email);
  const kept: KeptRoom = {
    read: () => String(storage.get(key) ?? ''),
    write: (id) => void engines.get(storeWriter).write(key, id),
  };
  return new GuestHost(fetch, kept, {
    shell,
    devices: engines.get(audioDevices),
    mixer: engines.get(mixerEngine),
    audio: engines.get(streamAudio),
    share: guestShare,
  });
};

export const resumeGuestRoom: NonNullable<Area['start']> = (shell, _, engines) => {
  let isOver = false;
  let stopFollowing = () => {};
  // Not before: while the room may still be open, a guest who is the background has not left.
  void engines
    .get(guestHost)
    .resumeRoom()
    .then(() => {
      if (!isOver) stopFollowing = followGuests(shell);
    });
  return () => {
    isOver = true;
    stopFollowing();
  };
};

export type GuestControls = Pick<GuestHost, 'setGuestLive' | 'returnToCamera'>;

/** Those of the open room. */
export function guestControls(engines: Engines): GuestControls {
  const host = engines.get(guestHost);
  refuseUnless(host.sight.get().room !== undefined, 'Guest controls are unavailable');
  return host;
}
