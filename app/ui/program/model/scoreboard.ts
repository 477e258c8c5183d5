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
