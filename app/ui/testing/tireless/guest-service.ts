/*
 * Answers the guest room's requests from a list of members held in memory. Tests add people
 * directly, and the program then learns of them by polling; its own requests for preview or
 * removal change the same list.
 */
import type { GuestMember } from '../../../shared/guest-room.ts';
import { asRecord } from '../../../shared/record.ts';

const names = ['Ann', 'Ben', 'Cleo'];

/** The service, as far as guests need it. Nobody else gets an answer. */
export class GuestService {
  members: readonly GuestMember[] = [];

  get absent(): readonly string[] {
    return names.filter((name) => !this.members.some((member) => member.name === name));
  }

  arrive(name: string): GuestMember {
    // The id follows from the place in the names: Ben is guest-2, also when he comes a second
    // time, though his generation begins at 0 again.
    const member = { id: `guest-${names.indexOf(name) + 1}`, name, generation: 0 };
    this.members = [...this.members, member];
    return member;
  }

  readonly fetch: typeof globalThis.fetch = async (address, init) => {
    // Fails as a browser's fetch does when it reaches nobody: with a rejected TypeError, not with
    // a status.
    if (address !== '/api/guest-room') throw new TypeError('Failed to fetch');
    return Response.json(this.#answer(asRecord(JSON.parse(String(init?.body)))));
  };

  #answer({ action, guest: id, state }: Readonly<Record<string, unknown>>): object {
    // Emptied before the answer, so a new room starts without guests, while 'resume' and 'rotate'
    // keep them.
    if (action === 'create' || action === 'close') this.members = [];
    if (action === 'create' || action === 'resume' || action === 'rotate') {
      const reach = { origin: 'https://console.test', isOffline: false, isSelfSigned: false };
      const room = '00000000-0000-0000-0000-000000000001';
      return { id: room, invite: '0'.repeat(64), iceServers: [], relay: false, reach };
    }
    if (action === 'poll') return { guests: this.members, signals: [], next: null, moreSignals: false };
    if (state === 'removed') this.members = this.members.filter((member) => member.id !== id);
    if (state === 'preview') {
      // A new object takes the member's place, so a list handed out earlier doesn't change.
      this.members = this.members.map((one) => (one.id === id ? { ...one, generation: one.generation + 1 } : one));
    }
    // After a removal nobody is found, and JSON drops the undefined field: the answer is {}.
    return { guest: this.members.find((member) => member.id === id) };
  }
}
