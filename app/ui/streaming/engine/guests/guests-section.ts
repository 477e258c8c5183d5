import type { SnapshotParticipant } from '../../../shell/engine/snapshot-registry.ts';
import {
  type GuestsSection,
  isGuestsFrame,
  noGuestsSection,
  validateGuestsSection,
} from '../../model/guests-section.ts';
import type { GuestHost } from './guest-host.ts';

/**
 * A snapshot calls nobody: it arranges the guests whom it knows, and names those who aren't there. Whoever came later goes
 * on as they are, on air too.
 */
async function restoreGuestsSection(host: GuestHost, { layout, guests }: GuestsSection): Promise<readonly string[]> {
  const { calls } = host;
  host.setLayout(layout);
  try {
    for (const entry of calls.all) {
      const saved = guests.find(({ id }) => id === entry.member.id);
      if (!saved) continue;
      entry.treat({ grade: saved.grade, lut: saved.lut, removal: saved.removal });
      const live = entry.isReady && saved.live;
      if (live !== entry.live) {
        await calls.announce(entry, live);
        // The status still tells of the last press, and so of the opposite.
        host.status.say('A snapshot changed who is on air.');
      }
      // Their line may have faltered meanwhile.
      entry.live = live && entry.isReady;
    }
  } finally {
    calls.publishGuests();
  }
  return guests.filter(({ id, live }) => live && !calls.get(id)).map(({ name }) => `${name}: guest is not connected`);
}

export const guestsSection = (host: GuestHost): SnapshotParticipant<GuestsSection> => ({
  renew: isGuestsFrame.renew,
  capture: () => ({ layout: host.sight.get().layout, guests: host.calls.looks }),
  validate: validateGuestsSection,
  blank: () => noGuestsSection,
  restore: (section) => restoreGuestsSection(host, section),
});
