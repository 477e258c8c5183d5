import { clamp } from '../../../shared/clamp.ts';
import { asRecord } from '../../../shared/record.ts';

export type ScoreboardTeam = {
  readonly name: string;
  /** 0 to 9999. */
  readonly score: number;
  readonly color: string;
  /** An address; empty without a logo. */
  readonly logo: string;
};

export type ScoreboardState = {
  readonly home: ScoreboardTeam;
  readonly away: ScoreboardTeam;
  readonly title: string;
  readonly period: string;
  readonly style: 'broadcast' | 'compact' | 'minimal';
  readonly showClock: boolean;
};

export type ScoreboardSide = 'home' | 'away';

export const defaultScoreboard: ScoreboardState = {
  home: { name: 'Group A', score: 0, color: '#2563eb', logo: '' },
  away: { name: 'Group B', score: 0, color: '#dc2626', logo: '' },
  title: 'Youth Conference',
  period: 'Round 1',
  style: 'broadcast',
  showClock: true,
};

const textUpTo = (longest: number, value: unknown, otherwise: string): string =>
  typeof value === 'string' ? value.slice(0, longest) : otherwise;

const scoreOf = (value: unknown): number =>
  typeof value === 'number' && Number.isFinite(value) ? clamp(Math.round(value), 0, 9999) : 0;

/** A logo comes from the web or from the uploads, never from elsewhere on this computer. */
const isLogo = (value: unknown): value is string =>
  typeof value === 'string' && /^(https?:\/\/|\/api\/user-assets\/|\/uploads\/|\/remote-media\/)/i.test(value);

export function normalizeTeam(value: unknown, side: ScoreboardTeam): ScoreboardTeam {
  const team = asRecord(value);
  return {
    name: textUpTo(50, team.name, side.name),
    score: scoreOf(team.score),
    color: typeof team.color === 'string' && /^#[0-9a-f]{6}$/i.test(team.color) ? team.color : side.color,
    logo: isLogo(team.logo) ? team.logo : '',
  };
}

/** Any value as a scoreboard that can be shown. */
export function normalizeScoreboard(value: unknown): ScoreboardState {
  const board = asRecord(value);
  return {
    home: normalizeTeam(board.home, defaultScoreboard.home),
    away: normalizeTeam(board.away, defaultScoreboard.away),
    title: textUpTo(80, board.title, defaultScoreboard.title),
    period: textUpTo(40, board.period, defaultScoreboard.period),
    style: board.style === 'compact' || board.style === 'minimal' ? board.style : 'broadcast',
    showClock: board.showClock !== false,
  };
}

/** The board with another score of one side, and all else as it was. */
export function withScore(board: ScoreboardState, side: ScoreboardSide, score: number): ScoreboardState {
  return { ...board, [side]: { ...board[side], score: scoreOf(score) } };
}

export function bumpScore(board: ScoreboardState, side: ScoreboardSide, delta: number): ScoreboardState {
  return withScore(board, side, board[side].score + delta);
}
