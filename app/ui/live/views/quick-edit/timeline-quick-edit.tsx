import { lazyView } from '../../../kit/lazy-view.ts';
import { Loading } from '../../../kit/loading.tsx';

const QuickEdit = lazyView(async () => ({ default: (await import('./quick-edit.tsx')).QuickEdit }));

/** For the Compositor. Its forms are loaded with a workspace that shows them, not with the console. */
export function TimelineQuickEdit() {
  return (
    <Loading>
      <QuickEdit timelineOnly />
    </Loading>
  );
}
