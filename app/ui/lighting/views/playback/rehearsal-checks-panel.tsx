import { useMemo } from 'react';
import { Badge, Button, Panel, Table } from '../../../kit/index.ts';
import { downloadJson } from '../../../shell/engine/download.ts';
import { runOfflineShowChecks } from '../../model/playback/show-checks.ts';
import { useConsole, useShow } from '../use-desk.ts';

const REPORT_FILE_NAME = 'corvellan-lighting-rehearsal.json';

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
  const exportReport = () => {
    downloadJson(JSON.stringify(report, null, 2), REPORT_FILE_NAME);
    desk.report(`Report download requested: ${REPORT_FILE_NAME}`);
  };
  const tools = <Button onClick={exportReport}>Export rehearsal report</Button>;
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
