import { lazy, Suspense } from 'react';

const QuickEdit = lazy(async () => ({ default: (await import('./quick-edit.tsx')).QuickEdit }));

/** For the Compositor. Its forms are loaded with a workspace that shows them, not with the console. */
export function TimelineQuickEdit() {
  return (
    <Suspense>
      <QuickEdit timelineOnly />
    </Suspense>
  );
}
