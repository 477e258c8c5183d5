/*
 * Opens the lazily loaded rehearsal dialog and mounts it only while it is open, so closing it ends
 * its rehearsal and the next opening starts a new one.
 */
import { useState } from 'react';
import { Button } from '../../../kit/index.ts';
import { lazyView } from '../../../kit/lazy-view.ts';
import { Loading } from '../../../kit/loading.tsx';

const RehearsalDialog = lazyView(() => import('./rehearsal-dialog.tsx'));

export function RehearseButton() {
  const [open, setOpen] = useState(false);
  return (
    <>
      <Button title="Try a cue with its lighting scene; nothing reaches the stage" onClick={() => setOpen(true)}>
        Rehearse cues
      </Button>
      <Loading>{open && <RehearsalDialog onClose={() => setOpen(false)} />}</Loading>
    </>
  );
}
