import { Endings, orUndo } from '../../../../shared/endings.ts';
import type { GuestMember, GuestState } from '../../../../shared/guest-room.ts';
import { sameContent } from '../../../../shared/keep.ts';
import type { Loose } from '../../../../shared/record.ts';
import type { AudioDevices } from '../../../mixer/engine/audio-devices.ts';
import type { MixerEngine } from '../../../mixer/engine/mixer-engine.ts';
import type { GuestShare } from '../../../program/media/guest-share/guest-share.ts';
import type { Shell } from '../../../shell/shell.ts';
import type { ColorSettings } from '../../../video/model/treatment.ts';
import { backgroundGuests } from '../../model/guest-backgrounds.ts';
import type { GuestsSection } from '../../model/guests-section.ts';
import { changeStreaming } from '../../operations/change-streaming.ts';
import type { StreamAudio } from '../stream-audio.ts';
import { GuestEntry } from './guest-entry.ts';
import type { GuestSignal } from './room-poll.ts';

/** Where the guests' picture and sound go, and where what they hear comes from. */
export type GuestOutlets = {
  readonly shell: Shell;
  readonly devices: Pick<AudioDevices, 'returns'>;
  readonly mixer: Pick<MixerEngine, 'connectGuestAudio'>;
  readonly audio: Pick<StreamAudio, 'openGuestReturns' | 'refreshGuestReturnFeeds'>;
  readonly share: Pick<GuestShare, 'setLocalGuests'>;
};

type Room = {
  /** A request about the open room. */
  ask<Reply>(action: string, fields: Loose): Promise<Reply>;
  tell(status: string): void;
  /** For an operator who is in another workspace too. */
  report(sentence: string): void;
  /** A call that stood has ended by itself. */
  broken(guest: GuestMember): void;
  /** Hears after each change of any call. */
  changed(): void;
};

/** The calls that this window holds. Each change reaches the other windows, the mixer and the stream at once. */
export class GuestCalls {
  readonly #outlets: GuestOutlets;
  readonly #room: Room;
  readonly #entries = new Map<string, GuestEntry>();
  readonly #endings: Endings;
  /** What the mixer was given last. It patches every channel anew each time. */
  #fed: readonly unknown[] = [];

  constructor(outlets: GuestOutlets, room: Room) {
    this.#outlets = outlets;
    this.#room = room;
    this.#endings = new Endings([
      outlets.shell.watch(
        (state) => state.streaming.guestRoomOpen && backgroundGuests(state),
        () => this.publishGuests(),
      ),
      outlets.devices.returns.subscribe(() => this.#soundAgain()),
    ]);
  }

  get all(): readonly GuestEntry[] {
    return [...this.#entries.values()];
  }

  /** How each of them is seen. */
  get looks(): GuestsSection['guests'] {
    return this.all.map(({ member: { id, name }, live, colors }) => ({ id, name, live, ...colors }));
  }

  get(guestId: string): GuestEntry | undefined {
    return this.#entries.get(guestId);
  }

  /** Calls that guest backstage, in place of any call before. The grade and the key stay: the face is the same. */
  async previewGuest(guestId: string, iceServers: RTCIceServer[], isWanted: () => boolean): Promise<void> {
    const known = this.#outlets.shell.state.streaming.guestLooks.guests.find(({ id }) => id === guestId);
    const { grade, lut, removal }: ColorSettings = known ?? {};
    this.disconnectGuest(guestId);
    const { guest } = await this.#room.ask<{ guest: GuestMember }>('state', {
      guest: guestId,
      state: 'preview',
      reconnect: true,
    });
    if (!isWanted()) return;
    const entry = new GuestEntry(guest, {
      iceServers,
      send: (payload) => this.#room.ask('signal', { guest: guestId, generation: guest.generation, payload }),
      changed: () => this.#follow(entry),
    });
    entry.treat({ grade, lut, removal });
    // Somebody else may have called them meanwhile. That call would fail, and take this one with it.
    this.disconnectGuest(guestId);
    this.#entries.set(guestId, entry);
    await orUndo(
      () => entry.call(this.#outlets.audio.openGuestReturns().returnFor(guestId)),
      () => this.disconnectGuest(guestId),
    );
    this.publishGuests();
  }

  async hear({ sender, generation, payload }: GuestSignal): Promise<void> {
    const entry = this.get(sender);
    if (entry?.member.generation !== generation) return;
    await entry.peer.accept(payload).catch(() => {
      this.disconnectGuest(sender);
      this.#room.tell(`${entry.member.name} sent an invalid connection response. Reconnect that guest.`);
    });
  }

  /** Tells the guest where they stand. As a background they are on air too. */
  announce({ member, backgroundLive }: GuestEntry, live: boolean): Promise<unknown> {
    const state: GuestState = live || backgroundLive ? 'live' : 'preview';
    return this.#room.ask('state', { guest: member.id, state });
  }

  disconnectGuest(guestId: string): void {
    const entry = this.get(guestId);
    if (!entry) return;
    this.#entries.delete(guestId);
    entry.close();
    this.#outlets.audio.openGuestReturns().remove(guestId);
    this.publishGuests();
  }

  disconnectAllGuests(): void {
    for (const guestId of this.#entries.keys()) this.disconnectGuest(guestId);
  }

  publishGuests(): void {
    const { shell, mixer, audio, share } = this.#outlets;
    this.#trackGuestBackgrounds();
    const arrived = this.all.flatMap((entry) => {
      const { member, stream, live } = entry;
      return stream ? [{ id: member.id, name: member.name, stream, live, entry }] : [];
    });
    share.setLocalGuests(
      arrived
        .filter(({ entry }) => entry.isReady)
        .map(({ id, name, stream, entry }) => ({
          id,
          name,
          stream,
          video: entry.video,
          surface: () => entry.surface ?? entry.video,
        })),
    );
    shell.run(changeStreaming, { guests: arrived.map(({ id, name, live }) => ({ id, name, live })) });
    const fed = arrived.map(({ stream }) => [stream, ...stream.getAudioTracks()]);
    if (!sameContent(fed, this.#fed)) {
      this.#fed = fed;
      mixer.connectGuestAudio(arrived);
      audio.refreshGuestReturnFeeds();
    }
    this.#room.changed();
  }

  close(): void {
    this.#endings.end();
    this.disconnectAllGuests();
  }

  /**
   * The browser plays the sound of all calls through one way out, and opens another once nobody holds that any more. Their
   * pictures go on meanwhile.
   */
  #soundAgain(): void {
    const sounds = this.all.flatMap(({ stream }) => stream?.getAudioTracks().map((track) => ({ stream, track })) ?? []);
    for (const { stream, track } of sounds) stream.removeTrack(track);
    for (const { stream, track } of sounds) stream.addTrack(track);
  }

  /** A line that falters takes its guest off air, and only the operator brings them back. */
  #follow(entry: GuestEntry): void {
    if (entry.live && !entry.isReady) {
      entry.live = false;
      this.announce(entry, false).catch(() => {});
      this.#room.report(
        `${entry.member.name} lost the line and is off air. Bring them on air again when they are back.`,
      );
    }
    this.publishGuests();
    // One that never stood would only fail again.
    if (entry.state === 'failed' && entry.hasBeenConnected) this.#room.broken(entry.member);
  }

  #trackGuestBackgrounds(): void {
    for (const entry of this.all) {
      const isUsed = entry.isReady && backgroundGuests(this.#outlets.shell.state).includes(entry.member.id);
      if (entry.backgroundLive === isUsed) continue;
      entry.backgroundLive = isUsed;
      this.announce(entry, entry.live).catch(() => {
        if (entry.isReady) this.#room.tell('Guest video is routed locally; its status update needs a connection.');
      });
    }
  }
}
