/*
 * Reads an owner's teams from storage on each render and adds to them on request. Storage doesn't
 * announce changes here, so `save` itself has to cause the next render.
 */
import { useState } from 'react';
import { Refusal } from '../../../shared/refusal.ts';
import { randomUuid } from '../../shell/engine/moment.ts';
import { SET_ASIDE, setAside } from '../../shell/stored.ts';
import { useServices } from '../../shell/views/use-services.ts';
import { readSavedTeams, type SavedTeam, savedTeamsKey, withSavedTeam } from '../model/saved-teams.ts';
import type { ScoreboardTeam } from '../model/scoreboard.ts';

/** The operator's teams on this computer, and how one is added. Adding answers with a sentence. */
export function useSavedTeams(
  owner: string,
): readonly [teams: readonly SavedTeam[], save: (team: ScoreboardTeam) => Promise<string>] {
  const { storage } = useServices();
  // Only the setter matters: a new number makes the component render and read storage again.
  const [, show] = useState(0);
  const key = savedTeamsKey(owner);
  const teams = readSavedTeams(storage.get(key));

  const save = async (team: ScoreboardTeam): Promise<string> => {
    // Read again at the time of saving, so that teams stored since the last render aren't
    // overwritten.
    const stored = storage.get(key);
    const known = readSavedTeams(stored);
    try {
      // Must come before the write: if setting the unreadable text aside fails, it isn't
      // overwritten.
      if (!known) await setAside(storage, key, stored);
      await storage.set(key, withSavedTeam(known ?? [], team, randomUuid()));
    } catch {
      throw new Refusal('The team could not be saved: this computer has no room left');
    } finally {
      show((times) => times + 1);
    }
    return known ? 'Team saved for all projects on this computer' : SET_ASIDE;
  };
  return [teams ?? [], save];
}
