/** What is counted for each day, in the order of the exported table. */
export const dailyCounts = [
  'visitors',
  'page_views',
  'windows_downloads',
  'mac_downloads',
  'windows_updates',
  'mac_updates',
] as const;

export type DailyCount = (typeof dailyCounts)[number];

export const statisticsPeriods = [1, 7, 30, 90] as const;

/** Days are written year-month-day, and are those of New York. */
export type AdminStatisticsReport = {
  readonly start: string;
  readonly end: string;
  readonly firstRecordedDay?: string;
  /** Oldest first. */
  readonly daily: readonly ({ readonly day: string } & { readonly [Count in DailyCount]?: number })[];
  readonly sources: readonly { readonly source: string; readonly views: number }[];
  readonly pages: readonly { readonly page: string; readonly views: number }[];
};

export function statisticsCsv({ daily }: AdminStatisticsReport): string {
  const rows = daily.map((one) => [one.day, ...dailyCounts.map((count) => one[count] ?? 0)]);
  return [['day', ...dailyCounts], ...rows].map((row) => row.join(',')).join('\n');
}
