import { Cctv } from 'lucide-react';
import { useState } from 'react';
import { Button, Icon, Row } from '../../kit/index.ts';
import { lazyView } from '../../kit/lazy-view.ts';
import { Loading } from '../../kit/loading.tsx';

const PtzCamerasDialog = lazyView(() => import('./ptz-cameras-dialog.tsx'));

export default function PtzCamerasButton() {
  const [isOpen, setOpen] = useState<boolean>();
  return (
    <Row>
      <Button onClick={() => setOpen(true)}>
        <Icon of={Cctv} />
        PTZ cameras
      </Button>
      <Loading>{isOpen !== undefined && <PtzCamerasDialog open={isOpen} onClose={() => setOpen(false)} />}</Loading>
    </Row>
  );
}
