import { isRecordOf } from '../../../shared/check.ts';
import { Refusal } from '../../../shared/refusal.ts';
import type { SnapshotParticipant } from '../../shell/engine/snapshot-registry.ts';
import type { Shell } from '../../shell/shell.ts';
import { type DockKey, isMonitorDockSize, type MonitorDockSize } from '../model/monitor-dock.ts';
import { resizeDock } from '../operations/resize-dock.ts';

const isDock = isRecordOf<{ readonly size: MonitorDockSize }>({ size: isMonitorDockSize });

/** The size of one dock, as a section of snapshots. A dock on a smaller screen shows itself smaller. */
export function dockSection(shell: Shell, dock: DockKey): SnapshotParticipant<{ readonly size: MonitorDockSize }> {
  return {
    renew: isDock.renew,
    capture: () => ({ size: shell.state.program.dockSizes[dock] }),
    validate(section) {
      if (!isDock(section)) throw new Refusal('Invalid monitor layout');
    },
    restore: ({ size }) => void shell.run(resizeDock, dock, size),
  };
}
