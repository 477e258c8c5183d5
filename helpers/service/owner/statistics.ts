/*
 * Counts views, visitors and downloads by the day in New York, and sums them up for a report. Each
 * count runs in a transaction that first deletes what is too old, then raises counters by one.
 * Whether a visitor is new is settled by inserting a digest: if the row was there already, nothing
 * changes and nothing is counted. The report only reads, and adds the counters up by name.
 */
import { createHmac, randomBytes } from 'node:crypto';
import { existsSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import type { Database } from 'libsql';
import { type AdminStatisticsReport, type DailyCount, dailyCounts } from '../../../app/shared/statistics.ts';

/**
 * Today is among the days kept, since deletion takes the day that lies this many days back and
 * those before it. A value of 2 therefore keeps today and yesterday.
 */
const KEPT_DAYS = 400;
const RECEIPT_DAYS = 2;
/** Of one day. Strangers choose the headers that these come from. */
const MOST = { sources: 100, receipts: 20_000 };

/**
 * This locale writes days as 2026-03-01, so they sort as text in the order of time. The
 * comparisons in SQL rely on that.
 */
const dayInNewYork = new Intl.DateTimeFormat('en-CA', { timeZone: 'America/New_York' });
/**
 * Reckons in UTC from midnight to midnight, so daylight saving can't shift a day: one day before
 * 2026-03-01 is 2026-02-28. A negative number goes forward.
 */
const daysBefore = (day: string, days: number) =>
  new Date(Date.parse(day) - days * 86_400_000).toISOString().slice(0, 10);

type Kind = 'daily' | 'source' | 'page';

/** Daily totals. Who was counted already is known by a keyed digest alone, and only for two days. */
export class Statistics {
  readonly #database: Database;
  readonly #keyFile: string;
  readonly #now: () => number;

  constructor(database: Database, folder: string, now: () => number) {
    this.#database = database;
    this.#keyFile = join(folder, 'statistics.key');
    this.#now = now;
  }

  /** `visitor`: whatever tells one browser from another. */
  countView(page: string, source: string, visitor: string): void {
    this.#write((day) => {
      this.#add(day, 'daily', 'page_views');
      this.#add(day, 'page', page);
      // Once a day has 100 sources, new ones are added to `Other` while known ones go on counting.
      // A day thus holds at most 101 names.
      const sources = this.#totals('source', day).map(([name]) => name);
      this.#add(day, 'source', sources.length < MOST.sources || sources.includes(source) ? source : 'Other');
      // The text names no page, so somebody who reads five pages in a day is one visitor with five
      // views.
      if (this.#isFirst(day, `visit ${visitor}`)) this.#add(day, 'daily', 'visitors');
    });
  }

  countDownload(count: DailyCount, version: string, visitor: string): void {
    this.#write((day) => {
      // The same release fetched again on the same day isn't counted; another version is.
      if (this.#isFirst(day, `${count} ${version} ${visitor}`)) this.#add(day, 'daily', count);
    });
  }

  report(days: number): AdminStatisticsReport {
    const end = dayInNewYork.format(this.#now());
    // Both ends belong to the period: 7 days that end on 2026-03-07 start on 2026-03-01.
    const start = daysBefore(end, days - 1);
    const daily = Array.from({ length: days }, (_, index) => daysBefore(start, -index)).map((day) => {
      // A day without any rows still appears, with zeros.
      const totals = new Map(this.#totals('daily', day, day));
      return { day, ...Object.fromEntries(dailyCounts.map((count) => [count, totals.get(count) ?? 0])) };
    });
    const { first } = this.#database.prepare('SELECT MIN(day) AS first FROM counts').get() as { first: string | null };
    return {
      start,
      end,
      firstRecordedDay: first ?? undefined,
      daily,
      sources: this.#totals('source', start, end)
        .slice(0, MOST.sources)
        .map(([source, views]) => ({ source, views })),
      pages: this.#totals('page', start, end).map(([page, views]) => ({ page, views })),
    };
  }

  /** The largest first. */
  #totals(kind: Kind, from: string, to = from): readonly (readonly [name: string, total: number])[] {
    const rows = this.#database
      .prepare(
        'SELECT name, SUM(count) AS total FROM counts WHERE kind = ? AND day BETWEEN ? AND ? GROUP BY name ORDER BY total DESC, name',
      )
      .all(kind, from, to) as { name: string; total: number }[];
    return rows.map(({ name, total }) => [name, total]);
  }

  #write(work: (day: string) => void): void {
    // Taken once and handed on, so that the clean-up and the counts agree on the day even at
    // midnight.
    const day = dayInNewYork.format(this.#now());
    this.#database.transaction(() => {
      this.#database.prepare('DELETE FROM counts WHERE day <= ?').run(daysBefore(day, KEPT_DAYS));
      this.#database.prepare('DELETE FROM count_receipts WHERE day <= ?').run(daysBefore(day, RECEIPT_DAYS));
      work(day);
    })();
  }

  #add(day: string, kind: Kind, name: string): void {
    this.#database
      .prepare('INSERT INTO counts VALUES (?, ?, ?, 1) ON CONFLICT DO UPDATE SET count = count + 1')
      .run(day, kind, name);
  }

  #isFirst(day: string, what: string): boolean {
    const { held } = this.#database.prepare('SELECT COUNT(*) AS held FROM count_receipts WHERE day = ?').get(day) as {
      held: number;
    };
    // When the day's receipts are full, nobody is new any more: visitors and downloads stop
    // rising, while page views go on.
    if (held >= MOST.receipts) return false;
    // Made when first needed. If the key is lost, those counted today are counted once more.
    if (!existsSync(this.#keyFile)) writeFileSync(this.#keyFile, randomBytes(32), { mode: 0o600 });
    // The day is part of the digest, so one visitor's receipts from two days don't match.
    const digest = createHmac('sha256', readFileSync(this.#keyFile)).update(`${day} ${what}`).digest('hex');
    return (
      this.#database.prepare('INSERT INTO count_receipts VALUES (?, ?) ON CONFLICT DO NOTHING').run(day, digest)
        .changes > 0
    );
  }
}
