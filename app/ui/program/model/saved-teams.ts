import { asRecord } from '../../../shared/record.ts';
import { defaultScoreboard, normalizeTeam, type ScoreboardTeam } from './scoreboard.ts';

/** A team that the operator uses again and again. */
export type SavedTeam = ScoreboardTeam & { readonly id: string };

const MOST_TEAMS = 100;

export function savedTeamsKey(owner: string): string {
  return `corvellan-scoreboard-teams-v1:${encodeURIComponent(owner)}`;
}

/** Nothing when the stored value is no list of teams. */
export function readSavedTeams(stored: unknown): readonly SavedTeam[] | undefined {
  if (stored === undefined) return [];
  if (!Array.isArray(stored)) return undefined;
  return stored
    .map((team: unknown) => ({ ...normalizeTeam(team, defaultScoreboard.home), id: asRecord(team).id }))
    .filter((team): team is SavedTeam => typeof team.id === 'string');
}

/** The team comes first, without its score. An older one of its name goes. */
export function withSavedTeam(teams: readonly SavedTeam[], team: ScoreboardTeam, id: string): readonly SavedTeam[] {
  const others = teams.filter(({ name }) => name !== team.name);
  return [{ ...team, score: 0, id }, ...others].slice(0, MOST_TEAMS);
}
