import { useMemo } from 'react';
import { Badge, Button, Panel } from '../../../kit/index.ts';
import { downloadJson } from '../../../shell/engine/download.ts';
import { runOfflineShowChecks } from '../../model/playback/show-checks.ts';
import { useConsole, useShow } from '../use-desk.ts';
import { Table } from './parts.tsx';

const badges = {
  pass: <Badge tone="ready">Software pass</Badge>,
  attention: <Badge tone="warn">Needs attention</Badge>,
  blocked: <Badge tone="live">Blocked</Badge>,
  unverified: <Badge>Unverified</Badge>,
};

export function RehearsalChecksPanel() {
  const desk = useConsole();
  const show = useShow();
  const report = useMemo(() => runOfflineShowChecks(show), [show]);
  const tools = (
    <Button onClick={() => downloadJson(JSON.stringify(report, null, 2), 'corvellan-lighting-rehearsal.json')}>
      Export rehearsal report
    </Button>
  );
  return (
    <Panel
      title="Offline Rehearsal Checks"
      aria-label="Offline rehearsal checks"
      tools={tools}
      style={{ flex: 'none' }}
    >
      <Table columns={['Check', 'Status', 'Result', 'Workspace']}>
        {report.checks.map(({ id, label, state, detail, view }) => (
          <tr key={id}>
            <th scope="row">{label}</th>
            <td style={{ whiteSpace: 'nowrap' }}>{badges[state]}</td>
            <td>{detail}</td>
            <td>
              <Button tone="quiet" onClick={() => desk.setWorkspace({ section: view })}>
                {view}
              </Button>
            </td>
          </tr>
        ))}
      </Table>
    </Panel>
  );
}
