/*
 * Shows submitted fixture worksheets and sends an approval or a rejection for each. `useAnswer`
 * loads the list; a decision doesn't load it again but adds the id to `decided`, which filters the
 * submission out of `pending`. Loading and deciding share one `status`, so either disables the
 * decision buttons. `Channels` draws a worksheet as a table in which the row order gives the
 * channel numbers.
 */
import { useState } from 'react';
import type { NamedRange } from '../../../shared/lighting/named-ranges.ts';
import { Button, Column, Disclosure, Panel, Row, StatusLine, Table, TextField } from '../../kit/index.ts';
import { useServices } from '../../shell/views/use-services.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { askAdministration } from '../engine/ask-administration.ts';
import css from './admin.module.css';
import { useAnswer } from './use-answer.ts';

type Channel = {
  readonly label: string;
  readonly function: string;
  readonly home: number;
  /**
   * Absent and null both read "Not set" in the table, while 0 is a real value and is shown as 0.
   */
  readonly blackout?: number | null;
  readonly confirmed: boolean;
  readonly notes: string;
  readonly ranges?: readonly NamedRange[];
};

type FixtureSubmissionReview = {
  readonly id: string;
  readonly name: string;
  readonly footprint: number;
  readonly sha256: string;
  readonly worksheet: { readonly source: string; readonly rows: readonly Channel[] };
};

const UNLOADED = 'Fixture submissions could not be loaded';
const FAILED = 'Fixture review failed';
const columns = ['Channel', 'Name', 'Function', 'Home', 'Blackout', 'Confirmed', 'Ranges', 'Observations'];

/**
 * The keys are sent to the service as `decision`, so renaming one changes the request. `during` is
 * said while the request runs and `done` begins the closing message.
 */
const decisions = {
  approve: {
    button: 'Approve community listing',
    during: 'Approving fixture submission',
    done: 'Submission listed for the community',
  },
  reject: { button: 'Reject submission', during: 'Rejecting fixture submission', done: 'Submission rejected' },
};

export function AdminFixtureModerationPanel() {
  const { fetch } = useServices();
  const { value, status } = useAnswer<{ readonly items: readonly FixtureSubmissionReview[] }>(
    'fixture-community',
    UNLOADED,
  );
  // Ids decided since the panel was mounted. The loaded answer itself is left as it came.
  const [decided, setDecided] = useState<readonly string[]>([]);
  // Draft notes by submission id, so typing in one submission leaves the others alone. An id
  // without an entry reads as an empty note, both in the field and in the request.
  const [notes, setNotes] = useState<Readonly<Record<string, string>>>({});
  const { text, tone, isBusy } = useSignal(status);
  // The answer is parsed JSON whose shape is not checked before this line. If `items` is no array,
  // it becomes undefined, `pending` follows, and the status line says the submissions could not be
  // loaded instead of `filter` throwing.
  const items: readonly FixtureSubmissionReview[] | undefined = Array.isArray(value?.items) ? value.items : undefined;
  const pending = items?.filter(({ id }) => !decided.includes(id));
  // Counts what is left, not what was loaded: three submissions with one decided give "2 fixture
  // submissions awaiting review".
  const loaded = pending ? `${pending.length} fixture submissions awaiting review` : UNLOADED;

  const decide = (id: string, decision: keyof typeof decisions) =>
    status.attempt(async (say) => {
      say(decisions[decision].during);
      await askAdministration(fetch, 'fixture-community', FAILED, { body: { id, decision, note: notes[id] ?? '' } });
      // Reached only when the request did not throw, so a failed decision leaves the submission
      // listed with its note. Building on the captured `decided` works because the buttons are
      // disabled while busy, which keeps decisions one at a time.
      setDecided([...decided, id]);
      return `${decisions[decision].done} / no physical verification claimed`;
    }, FAILED);

  return (
    <Panel title="Community fixture moderation">
      <StatusLine tone={tone}>{text || (value ? loaded : 'Loading pending fixture submissions')}</StatusLine>
      <p className={css.note}>
        Review channel names, functions, home/blackout bytes, ranges, evidence and source. Approval only permits
        community listing; it does not certify hardware compatibility or safe output.
      </p>
      {pending?.length === 0 && <p>No pending fixture submissions.</p>}
      {pending?.map(({ id, name, footprint, sha256, worksheet }) => (
        <Disclosure key={id} title={`${name} / ${footprint} channels / ${sha256.slice(0, 12)}…`}>
          <Column>
            <p className={css.lines}>{worksheet.source || 'No source note supplied'}</p>
            <Channels rows={worksheet.rows} />
            <TextField
              label="Moderator review note"
              aria-label={`Review note for ${name}`}
              maxLength={500}
              value={notes[id] ?? ''}
              onChange={({ target }) => setNotes({ ...notes, [id]: target.value })}
            />
            <Row wrap>
              {(['approve', 'reject'] as const).map((decision) => (
                <Button key={decision} disabled={isBusy} onClick={() => decide(id, decision)}>
                  {decisions[decision].button}
                </Button>
              ))}
            </Row>
          </Column>
        </Disclosure>
      ))}
    </Panel>
  );
}

/** Whatever a light may do by itself, such as a reset, stands in its ranges. */
const rangeLine = ({ min, max, value, label, category, evidence }: NamedRange): string =>
  [`${min}-${max} ${label}`, category, `sends ${value}`, evidence].filter(Boolean).join(' / ');

/**
 * Row 0 is shown as channel 1, so rows must stay in worksheet order. Ranges are joined by line
 * breaks, one per line: 0 to 9, "Open", value 5, without category or evidence, reads "0-9 Open /
 * sends 5". A missing or empty list of ranges joins to nothing and reads "None".
 */
function Channels({ rows }: { readonly rows: readonly Channel[] }) {
  return (
    <Table columns={columns}>
      {rows.map((row, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: a channel is its number
        <tr key={index}>
          <td>{index + 1}</td>
          <td>{row.label || 'Unlabeled'}</td>
          <td>{row.function}</td>
          <td>{row.home}</td>
          <td>{row.blackout ?? 'Not set'}</td>
          <td>{row.confirmed ? 'Submitted confirmed' : 'No'}</td>
          <td className={css.lines}>{row.ranges?.map(rangeLine).join('\n') || 'None'}</td>
          <td>{row.notes || 'None'}</td>
        </tr>
      ))}
    </Table>
  );
}
