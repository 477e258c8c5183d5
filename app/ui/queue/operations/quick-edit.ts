import type { Operation } from '../../shell/operation.ts';
import type { QuickEditTarget } from '../model/queue-state.ts';

/** Shows the Quick Edit panel on a target. It stands in Live, except for the layers of the compositor's own timeline. */
export const openQuickEdit: Operation<[target: QuickEditTarget]> = (state, _, wanted) => {
  const { queue, workspace } = state;
  const target =
    wanted.type === 'composition-layer'
      ? { ...wanted, timeline: wanted.timeline || workspace.active === 'compositor' }
      : wanted;
  const onTimeline = target.type === 'composition-layer' && target.timeline;
  return {
    state: {
      ...state,
      queue: { ...queue, quickEditTarget: target },
      workspace: {
        ...workspace,
        active: onTimeline ? workspace.active : 'live',
        hiddenWindows: workspace.hiddenWindows.filter((id) => id !== 'live-text'),
        minimizedWindows: workspace.minimizedWindows.filter((id) => id !== 'live-text'),
      },
    },
    say: 'Quick edit opened',
  };
};
