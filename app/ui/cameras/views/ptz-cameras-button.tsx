import { Cctv } from 'lucide-react';
import { Suspense, useState } from 'react';
import { Button, Icon, Row } from '../../kit/index.ts';
import { lazyView } from '../../kit/lazy-view.ts';

const PtzCamerasDialog = lazyView(() => import('./ptz-cameras-dialog.tsx'));

export default function PtzCamerasButton() {
  const [isOpen, setOpen] = useState<boolean>();
  return (
    <Row>
      <Button onClick={() => setOpen(true)}>
        <Icon of={Cctv} />
        PTZ cameras
      </Button>
      <Suspense>{isOpen !== undefined && <PtzCamerasDialog open={isOpen} onClose={() => setOpen(false)} />}</Suspense>
    </Row>
  );
}
