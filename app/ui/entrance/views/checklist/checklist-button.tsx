import { ClipboardCheck } from 'lucide-react';
import { lazy, Suspense, useState } from 'react';
import { TopTool } from '../../../shell/views/top-tool.tsx';

const FeatureChecklistDialog = lazy(() => import('./feature-checklist-dialog.tsx'));

export function ChecklistButton() {
  const [open, setOpen] = useState(false);
  return (
    <>
      <TopTool sign={ClipboardCheck} words="Feature status / test checklist" onClick={() => setOpen(true)} />
      <Suspense>{open && <FeatureChecklistDialog onClose={() => setOpen(false)} />}</Suspense>
    </>
  );
}
