import { steady } from '../../../shared/keep.ts';
import type { Shell } from '../../shell/shell.ts';
import type { State } from '../../state.ts';
import { settleGuestBackgrounds } from '../operations/guest-background.ts';

const whatCounts = steady(({ outputs, program, streaming }: State) => [
  streaming.guestRoomOpen,
  program.liveBackgroundSelection,
  outputs.channels,
]);

/** A stored choice may be older than the room: it is looked at once from the start. Ends with the returned function. */
export function followGuests(shell: Shell): () => void {
  shell.run(settleGuestBackgrounds);
  return shell.watch(whatCounts, () => void shell.run(settleGuestBackgrounds));
}
