import type { Operation } from '../../shell/operation.ts';
import type { DockKey, MonitorDockSize } from '../model/monitor-dock.ts';

export const resizeDock: Operation<[dock: DockKey, size: MonitorDockSize]> = (state, _, dock, size) => ({
  state: {
    ...state,
    program: { ...state.program, dockSizes: { ...state.program.dockSizes, [dock]: size } },
  },
});
