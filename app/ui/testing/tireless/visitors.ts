/*
 * Offers the deeds of people outside the desk: a phone that sends commands and guests who come,
 * leave or go on air. Each `prepare` makes its picks at once and returns a function that does the
 * deed later, so choosing changes nothing in the engines.
 */
import { describeRemoteCommands } from '../../../shared/remote-command.ts';
import { remoteAreas } from '../../remote/engine/registry.ts';
import type { Engines } from '../../shell/engines.ts';
import { guestHost } from '../../streaming/engine/guests/guest-host.ts';
import type { GuestService } from './guest-service.ts';
import type { Action } from './operator.ts';
import { fieldsFor } from './remote-fields.ts';

const commands = describeRemoteCommands();
const byName = ({ name }: { readonly name: string }) => name;

/** All that a phone can ask for. */
export const phone = (engines: Engines): Action => ({
  name: 'phone',
  prepare(pick) {
    const registry = engines.get(remoteAreas);
    // `scope` only tells which part of the snapshot the fields are made from; it is not sent with
    // the command.
    const { type, scope, ...takes } = pick(commands, ({ type }) => type);
    const fields = fieldsFor(takes, registry.remoteStateSnapshot()[scope], pick);
    // Whoever holds it is told of a refusal.
    return () => registry.executeRemoteCommand({ type, ...fields }).catch(() => {});
  },
});

export function guests(
  engines: Engines,
  service: Pick<GuestService, 'members' | 'absent' | 'arrive'>,
): readonly Action[] {
  const host = engines.get(guestHost);
  const comes: Action = {
    name: 'a guest comes',
    prepare(pick) {
      // The room is made first if there is none, and only then does the guest arrive and get
      // previewed.
      const name = pick(service.absent);
      return async () => {
        if (!host.sight.get().room) await host.createRoom();
        await host.previewGuest(service.arrive(name));
      };
    },
  };
  const present: readonly Action[] = [
    {
      name: 'a guest leaves',
      prepare(pick) {
        const guest = pick(service.members, byName);
        return () => host.removeGuest(guest);
      },
    },
    {
      name: 'a guest goes on or off air',
      prepare(pick) {
        const guest = pick(service.members, byName);
        return () => host.toggleGuestLive(guest);
      },
    },
  ];
  // Built from who is present at the call, so no guest action is offered with nobody to pick.
  return [...(service.absent.length > 0 ? [comes] : []), ...(service.members.length > 0 ? present : [])];
}
