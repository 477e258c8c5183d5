/*
 * Shows website statistics for a chosen period and exports them as CSV. The period becomes part of
 * the path given to `useAnswer`, so choosing another one asks the service again without further
 * code. The answer goes to `Report`, which adds up the daily rows, draws the chart and passes
 * sources and pages to `Ranking`. The totals, the dates and the CSV come from the same report and
 * so agree with each other.
 */
import { useState } from 'react';
import {
  type AdminStatisticsReport,
  type DailyCount,
  dailyCounts,
  statisticsCsv,
  statisticsPeriods,
} from '../../../shared/statistics.ts';
import { Button, Choice, Disclosure, Grid, Panel, Row, Spinner, StatusLine } from '../../kit/index.ts';
import { download } from '../../shell/engine/download.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import css from './admin.module.css';
import { useAnswer } from './use-answer.ts';

/**
 * Typed as a full record, so a new kind of count doesn't compile until it has a label. The order
 * on screen comes from `dailyCounts`, not from here.
 */
const countLabels: Record<DailyCount, string> = {
  visitors: 'Daily visitors (estimated)',
  page_views: 'Page views',
  windows_downloads: 'Windows download starts',
  mac_downloads: 'Mac download starts',
  windows_updates: 'Windows updates',
  mac_updates: 'Mac updates',
};

/**
 * The file is named after the report's own dates, not the chosen period. The name therefore fits
 * the content even while another period is still loading.
 */
const exportCsv = (report: AdminStatisticsReport) =>
  download(
    new Blob([statisticsCsv(report)], { type: 'text/csv' }),
    `Corvellan-statistics-${report.start}-${report.end}.csv`,
  );

export function AdminStatisticsPanel() {
  const [days, setDays] = useState<number>(7);
  // Choosing "Today" makes this `statistics?days=1`. The path is a dependency of the effect in
  // `useAnswer`, which is what triggers the new request.
  const path = `statistics?days=${days}`;
  // The former report stays on show until the new one arrives, so the period choice can be ahead
  // of the figures for a moment.
  const { value: report, status, refresh } = useAnswer<AdminStatisticsReport>(path, 'Statistics unavailable');
  const { isBusy } = useSignal(status);
  // Only the refresh button waits for a running request. The period may be changed meanwhile,
  // since the answer to a superseded path is dropped.
  const tools = (
    <Row>
      {isBusy && <Spinner>Loading statistics…</Spinner>}
      <Choice
        aria-label="Statistics period"
        of={statisticsPeriods.map((period) => [period, period === 1 ? 'Today' : `${period} days`] as const)}
        value={days}
        onValue={setDays}
      />
      <Button disabled={isBusy} onClick={refresh}>
        Refresh
      </Button>
      <Button disabled={!report} onClick={() => report && exportCsv(report)}>
        Export CSV
      </Button>
    </Row>
  );
  return (
    <Panel overline="Website growth" title="Statistics" tools={tools}>
      <StatusLine of={status} />
      {report && <Report {...report} />}
      <Disclosure title="How these numbers are counted">
        <p className={css.note}>
          Visitors are estimated per browser per Eastern calendar day. Multi-day totals add daily estimates, so
          returning people may appear on several days. Browser privacy settings, blocked storage and bots affect
          accuracy. Public pages only; the desktop workspace is excluded.
        </p>
        <p className={css.note}>
          Download starts are deduplicated per platform, version, browser/network and day. Resumed chunks, HEAD checks
          and known bots are excluded. Updates are separate when identified. A download start does not prove completion
          or installation. Tracking starts with this feature; older totals are unavailable.
        </p>
        <p className={css.note}>
          Aggregate daily totals are retained for up to 400 days. Short-lived keyed duplicate-prevention receipts expire
          after two days; no raw IP addresses, full referrer URLs or user agents are stored.
        </p>
      </Disclosure>
    </Panel>
  );
}

/** A long period is wider than the panel. */
const showNewestDays = (chart: HTMLElement | null) => void chart?.scrollTo(chart.scrollWidth, 0);

/**
 * A count missing from a day is taken as zero: days with 3, none and 4 page views total 7. The
 * chart is keyed by `start`, so a report that begins on another day mounts a new list. That
 * matters because `showNewestDays` is a stable function, which React calls on mounting and not on
 * each redraw; without the key, the chart would keep its old scroll position. Labels drop the
 * first five characters, turning YYYY-MM-DD into MM-DD.
 */
function Report({ start, end, firstRecordedDay, daily, sources, pages }: AdminStatisticsReport) {
  // Starting from 1 avoids a division by zero when no day has views, and gives a usable number for
  // an empty list. Bars scale to 90 pixels: with a highest day of 200, 50 views give 90 × 50 / 200
  // = 22.5, and a day without views still gets 2.
  const highest = Math.max(1, ...daily.map(({ page_views = 0 }) => page_views));
  return (
    <>
      <p className={css.note}>
        {start} – {end} · Eastern time ·{' '}
        {firstRecordedDay ? `First recorded activity ${firstRecordedDay}` : 'No recorded activity yet'}
      </p>
      <Grid least={150}>
        {dailyCounts.map((count) => (
          <p key={count} className={css.total}>
            <b>{daily.reduce((sum, day) => sum + (day[count] ?? 0), 0).toLocaleString()}</b> {countLabels[count]}
          </p>
        ))}
      </Grid>
      <h3 className={css.heading}>Daily page views</h3>
      <ol key={start} ref={showNewestDays} className={css.chart} aria-label="Daily page views">
        {daily.map(({ day, page_views: views = 0 }) => (
          <li key={day} title={`${day}: ${views} page views`}>
            <i style={{ height: Math.max(2, (90 * views) / highest) }} />
            {day.slice(5)}
          </li>
        ))}
      </ol>
      <Grid least={260} gap={24}>
        <Ranking title="Referral sources" rows={sources.map(({ source, views }) => [source, views])} />
        <Ranking title="Pages" rows={pages.map(({ page, views }) => [page, views])} />
      </Grid>
    </>
  );
}

/**
 * Takes plain name and number pairs so that sources and pages can share it. Rows keep the order
 * they come in, nothing is sorted here, and names must be unique within a list because they serve
 * as keys.
 */
function Ranking({ title, rows }: { readonly title: string; readonly rows: readonly (readonly [string, number])[] }) {
  return (
    <section aria-label={title}>
      <h3 className={css.heading}>{title}</h3>
      <ul className={css.rows}>
        {rows.map(([name, views]) => (
          <li key={name}>
            <span>{name}</span> {views.toLocaleString()}
          </li>
        ))}
      </ul>
    </section>
  );
}
