import { lazy, Suspense, useState } from 'react';
import { Button } from '../../../kit/index.ts';

const FeatureChecklistDialog = lazy(() => import('./feature-checklist-dialog.tsx'));

export function ChecklistButton() {
  const [open, setOpen] = useState(false);
  return (
    <>
      <Button tone="quiet" onClick={() => setOpen(true)}>
        Feature status / test checklist
      </Button>
      <Suspense>{open && <FeatureChecklistDialog onClose={() => setOpen(false)} />}</Suspense>
    </>
  );
}
