import { Suspense } from 'react';
import { lazyView } from '../../../kit/lazy-view.ts';

const QuickEdit = lazyView(async () => ({ default: (await import('./quick-edit.tsx')).QuickEdit }));

/** For the Compositor. Its forms are loaded with a workspace that shows them, not with the console. */
export function TimelineQuickEdit() {
  return (
    <Suspense>
      <QuickEdit timelineOnly />
    </Suspense>
  );
}
