/*
 * Adds a top-bar tool that opens the checklist. The dialog is mounted only while open, so its code
 * isn't needed earlier, and the results have to live outside it to survive closing.
 */
import { ClipboardCheck } from 'lucide-react';
import { useState } from 'react';
import { lazyView } from '../../../kit/lazy-view.ts';
import { Loading } from '../../../kit/loading.tsx';
import { TopTool } from '../../../shell/views/top-tool.tsx';

const FeatureChecklistDialog = lazyView(() => import('./feature-checklist-dialog.tsx'));

export function ChecklistButton() {
  const [open, setOpen] = useState(false);
  return (
    <>
      <TopTool sign={ClipboardCheck} words="Feature status / test checklist" onClick={() => setOpen(true)} />
      <Loading>{open && <FeatureChecklistDialog onClose={() => setOpen(false)} />}</Loading>
    </>
  );
}
