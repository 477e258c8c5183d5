/*
 * Holds the guest's side of a call: it opens the devices, joins the room, then polls for the
 * host's state and connection signals and publishes the result in `sight`. `#call` is the state
 * that all of this shares. Work that has waited for a poll compares its own call with `#call`
 * first, so a late answer can't revive or overwrite a call that is over. Ending a call closes the
 * peer and stops the tracks before the final standing is shown.
 */
import { GUEST_GONE_AFTER_MS, type GuestMember, type GuestPeerSignal } from '../../../../shared/guest-room.ts';
import type { Loose } from '../../../../shared/record.ts';
import { Refusal, type RefusalCode, refusalCodeOf } from '../../../../shared/refusal.ts';
import { repeat } from '../../../../shared/waiting.ts';
import { stopTracks } from '../../../shell/engine/live-track.ts';
import { Signal } from '../../../shell/signal.ts';
import { createGuestPeer, type GuestPeer } from './guest-peer.ts';
import { type GuestInvite, guestRoomRequest } from './guest-room.ts';

const POLL_MS = 1000;
/** A single lost poll is not worth a word. */
const OFFLINE_AFTER_FAILURES = 3;

/** In these, camera and microphone are on. */
export type Presence = 'waiting' | 'connecting' | 'backstage' | 'live' | 'offline';
/**
 * A join that fails for a reason not in `endings` goes back to 'invited', with a sentence in
 * `problem`, so the guest can try again.
 */
export type Absence = 'invited' | 'refused' | 'left' | 'lost' | 'removed' | 'ended' | 'invalid';

/**
 * `own` is there exactly when the standing is a `Presence`, so testing it is enough to tell the
 * two halves apart.
 */
export type CallerSight =
  | { readonly standing: Absence; readonly own?: undefined; readonly problem?: string }
  | { readonly standing: Presence; readonly own: MediaStream; readonly heard?: MediaStream; readonly muted: boolean };

type Joined = { readonly token: string; readonly iceServers: RTCIceServer[] };
type Welcome = Joined & { readonly guest: GuestMember };

type Mail = {
  readonly state: 'waiting' | 'preview' | 'live';
  readonly generation: number;
  readonly signals: readonly { readonly seq: number; readonly payload: GuestPeerSignal }[];
};

/**
 * Changed in place while it lasts, because its identity tells whether it is still the current
 * call. `cursor` is the last signal taken up, and `failures` counts the failed polls since the
 * last answer.
 */
type Call = Joined & {
  readonly own: MediaStream;
  mail: Omit<Mail, 'signals'>;
  cursor: number;
  failures: number;
  answeredAt: number;
  peer?: GuestPeer;
  heard?: MediaStream;
};

type World = { readonly fetch: typeof globalThis.fetch; readonly devices?: Pick<MediaDevices, 'getUserMedia'> };

/**
 * A code that isn't listed ends nothing: during a poll it only counts as one more failure.
 */
const endings: { readonly [code in RefusalCode]?: Absence } = {
  'invitation-invalid': 'invalid',
  'room-ended': 'ended',
  'guest-unknown': 'removed',
};

function endingOf(problem: unknown): Absence | undefined {
  const code = refusalCodeOf(problem);
  return code && endings[code];
}

/** Whoever has no camera, or keeps it back, joins by sound. */
async function openDevices({ devices }: World): Promise<MediaStream | undefined> {
  // If asking for both fails for whatever reason, sound alone is tried, and after that the result
  // is undefined. Without `devices` the whole chain is skipped, with the same result.
  const audio = { echoCancellation: true };
  return devices
    ?.getUserMedia({ audio, video: { width: 1280, height: 720, facingMode: 'user' } })
    .catch(() => devices.getUserMedia({ audio }))
    .catch(() => undefined);
}

function presenceOf({ mail, peer, failures }: Call): Presence {
  const line = peer?.pc.connectionState;
  // While the line stands the guest may be seen, and must be told so whatever else is wrong.
  if (line === 'connected' && mail.state === 'live') return 'live';
  // With three failed polls, a connected guest in 'preview' is 'offline', while a connected one in
  // 'live' has already been reported as 'live' above.
  if (failures >= OFFLINE_AFTER_FAILURES) return 'offline';
  if (line === 'connected') return 'backstage';
  // A line that has failed, disconnected or closed counts as 'waiting', just like no peer at all.
  return line === 'new' || line === 'connecting' ? 'connecting' : 'waiting';
}

/** The guest's end: joins by an invitation, and answers whenever the host calls. */
export class Caller {
  readonly sight: Signal<CallerSight>;
  readonly #invitation: GuestInvite | undefined;
  readonly #world: World;
  #call: Call | undefined;

  constructor(invitation: GuestInvite | undefined, world: World) {
    this.#invitation = invitation;
    this.#world = world;
    this.sight = new Signal<CallerSight>({ standing: invitation ? 'invited' : 'invalid' });
  }

  /**
   * The devices come first, so a guest who can't even be heard never reaches the room. From then
   * on each failure has to stop the tracks again, or the camera would stay on without a call.
   */
  async join(name: string): Promise<void> {
    const own = await openDevices(this.#world);
    if (!own) return this.sight.set({ standing: 'refused' });
    try {
      const { token, iceServers, guest } = await this.#ask<Welcome>('join', { invite: this.#invitation?.invite, name });
      // Who comes back has been called before. Only the next call is for this page.
      const mail = { state: 'waiting', generation: guest.generation } as const;
      const call = { token, iceServers, own, mail, cursor: 0, failures: 0, answeredAt: Date.now() };
      this.#call = call;
      this.#show();
      void repeat(
        POLL_MS,
        () => this.#call === call,
        () => this.#attend(call),
      );
    } catch (problem) {
      stopTracks(own);
      const ending = endingOf(problem);
      const sentence = problem instanceof Refusal ? problem.message : 'No connection to the host. Try again.';
      this.sight.set(ending ? { standing: ending } : { standing: 'invited', problem: sentence });
    }
  }

  /**
   * Nothing is stored besides the tracks' own `enabled`, from which `#show` reads `muted` back.
   * Without a call this does nothing.
   */
  setMuted(muted: boolean): void {
    for (const track of this.#call?.own.getAudioTracks() ?? []) track.enabled = !muted;
    this.#show();
  }

  leave(): void {
    if (!this.#call) return;
    // The word must get out of a page that is just closing.
    const fetch: World['fetch'] = (path, request) => this.#world.fetch(path, { ...request, keepalive: true });
    // The token is read before `#end` drops the call. The guest's side ends at once, whether or
    // not the request arrives.
    this.#ask('leave', { token: this.#call.token }, fetch).catch(() => {});
    this.#end('left');
  }

  #ask<Reply>(action: string, fields: Loose, fetch = this.#world.fetch): Promise<Reply> {
    return guestRoomRequest(fetch, { action, room: this.#invitation?.room, ...fields });
  }

  async #attend(call: Call): Promise<void> {
    try {
      const mail = await this.#ask<Mail>('guest-poll', { token: call.token, cursor: call.cursor });
      // The call may have ended during the request. Reading on could build a new peer from tracks
      // that are already stopped.
      if (this.#call !== call) return;
      // Reset before the mail is read: an error in `#read` then counts as a first failure, and
      // such errors can't add up to 'offline' while polls are answered.
      call.failures = 0;
      call.answeredAt = Date.now();
      await this.#read(call, mail);
    } catch (problem) {
      if (this.#call !== call) return;
      call.failures += 1;
      const ending = endingOf(problem);
      // The service forgets whoever was silent for so long, in the words that it has for one who was sent away.
      if (ending !== 'ended' && Date.now() - call.answeredAt > GUEST_GONE_AFTER_MS) this.#end('lost');
      else if (ending) this.#end(ending);
    }
    this.#show();
  }

  async #read(call: Call, { state, generation, signals }: Mail): Promise<void> {
    // Comes before the signals, which need the new peer. If the guest joined at generation 3, mail
    // with 3 creates no peer and its signals are passed over; mail with 4 creates one.
    if (generation !== call.mail.generation) this.#answerAnew(call, generation);
    call.mail = { state, generation };
    for (const { seq, payload } of signals) {
      // Moves on before the signal is accepted, so one that fails isn't requested again with the
      // next poll.
      call.cursor = seq;
      // The host sees a call that doesn't come about, and calls again.
      await call.peer?.accept(payload).catch(console.error);
    }
  }

  /**
   * The old peer goes first, and `heard` with it, so the page doesn't keep the former call's
   * stream. `own` is used again and must stay running. Each peer sends with the generation it was
   * made for, even after a newer one has come.
   */
  #answerAnew(call: Call, generation: number): void {
    call.peer?.close();
    call.heard = undefined;
    call.peer = createGuestPeer(
      call.iceServers,
      (payload) => this.#ask('guest-signal', { token: call.token, generation, payload }),
      (stream) => {
        call.heard = stream;
        this.#show();
      },
      () => this.#show(),
      call.own,
    );
  }

  /**
   * Without a call the last standing stays, so a late callback from a closed peer can't replace
   * 'left' or 'ended'.
   */
  #show(): void {
    const call = this.#call;
    if (!call) return;
    const { own, heard } = call;
    const muted = own.getAudioTracks().some(({ enabled }) => !enabled);
    this.sight.set({ standing: presenceOf(call), own, heard, muted });
  }

  /**
   * `sight` is set last, so it overrides whatever closing the peer may still have shown. Clearing
   * `#call` is also what ends the polling.
   */
  #end(standing: Absence): void {
    this.#call?.peer?.close();
    if (this.#call) stopTracks(this.#call.own);
    this.#call = undefined;
    this.sight.set({ standing });
  }
}
