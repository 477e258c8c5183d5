import type { GuestMember, GuestPeerSignal } from '../../../../shared/guest-room.ts';
import { poll } from '../../../../shared/waiting.ts';
import { guestRoomRequest } from './guest-room.ts';

const POLL_MS = 2000;

export type GuestSignal = {
  readonly sender: string;
  readonly generation: number;
  readonly seq: number;
  readonly payload: GuestPeerSignal;
};

type Page = {
  readonly guests: readonly GuestMember[];
  readonly signals: readonly GuestSignal[];
  readonly next: string | null;
  readonly moreSignals: boolean;
};

export type RoomListener = {
  /** Each signal once, in order: the next waits for this one. */
  signal(signal: GuestSignal): Promise<void>;
  listed(guests: readonly GuestMember[]): void;
  /** `times`: in a row. */
  failed(problem: unknown, times: number): void;
};

/** Asks the service who waits in a room and what they have sent, until the returned function is called. */
export function pollGuestRoom(fetch: typeof globalThis.fetch, room: string, listener: RoomListener): () => void {
  let cursor = 0;
  let failures = 0;
  let isOver = false;

  async function readPages(): Promise<readonly GuestMember[]> {
    const guests = new Map<string, GuestMember>();
    let after: string | null = null;
    do {
      const page: Page = await guestRoomRequest<Page>(fetch, { action: 'poll', room, cursor, after });
      for (const guest of page.guests) guests.set(guest.id, guest);
      for (const signal of page.signals) {
        if (!isOver) await listener.signal(signal);
        cursor = signal.seq;
      }
      after = page.next ?? (page.moreSignals ? '' : null);
    } while (after !== null && !isOver);
    return [...guests.values()];
  }

  async function cycle(): Promise<void> {
    try {
      const guests = await readPages();
      failures = 0;
      if (!isOver) listener.listed(guests);
    } catch (problem) {
      failures += 1;
      if (!isOver) listener.failed(problem, failures);
    }
  }

  const stop = poll(POLL_MS, cycle);
  return () => {
    isOver = true;
    stop();
  };
}
