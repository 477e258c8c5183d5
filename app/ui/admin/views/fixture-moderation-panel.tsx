import { useState } from 'react';
import { messageOf } from '../../../shared/refusal.ts';
import { Button, Column, Disclosure, Panel, Row, Said, Table, TextField } from '../../kit/index.ts';
import { useServices } from '../../shell/views/use-services.ts';
import { askAdministration } from '../engine/ask-administration.ts';
import css from './admin.module.css';
import { useAnswer } from './use-answer.ts';

type Channel = {
  readonly label: string;
  readonly function: string;
  readonly home: number;
  readonly blackout?: number | null;
  readonly confirmed: boolean;
  readonly notes: string;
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
const columns = ['Channel', 'Name', 'Function', 'Home', 'Blackout', 'Confirmed', 'Observations'];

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
  const { value, error } = useAnswer<{ readonly items: readonly FixtureSubmissionReview[] }>(
    'fixture-community',
    UNLOADED,
  );
  const [decided, setDecided] = useState<readonly string[]>([]);
  const [notes, setNotes] = useState<Readonly<Record<string, string>>>({});
  const [news, setNews] = useState({ text: '', isBusy: false, hasFailed: false });
  const items: readonly FixtureSubmissionReview[] | undefined = Array.isArray(value?.items) ? value.items : undefined;
  const pending = items?.filter(({ id }) => !decided.includes(id));
  const loaded = pending ? `${pending.length} fixture submissions awaiting review` : UNLOADED;

  async function decide(id: string, decision: keyof typeof decisions): Promise<void> {
    setNews({ text: decisions[decision].during, isBusy: true, hasFailed: false });
    try {
      await askAdministration(fetch, 'fixture-community', FAILED, { body: { id, decision, note: notes[id] ?? '' } });
      setDecided([...decided, id]);
      setNews({
        text: `${decisions[decision].done} / no physical verification claimed`,
        isBusy: false,
        hasFailed: false,
      });
    } catch (problem) {
      setNews({ text: messageOf(problem, FAILED), isBusy: false, hasFailed: true });
    }
  }

  return (
    <Panel title="Community fixture moderation">
      <Said failed={error !== '' || news.hasFailed}>
        {error || news.text || (value ? loaded : 'Loading pending fixture submissions')}
      </Said>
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
                <Button key={decision} disabled={news.isBusy} onClick={() => void decide(id, decision)}>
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
          <td>{row.notes || 'None'}</td>
        </tr>
      ))}
    </Table>
  );
}
