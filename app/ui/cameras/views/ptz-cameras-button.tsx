import { Cctv } from 'lucide-react';
import { lazy, Suspense, useState } from 'react';
import { Button, Icon, Row } from '../../kit/index.ts';

const PtzCamerasDialog = lazy(() => import('./ptz-cameras-dialog.tsx'));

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
