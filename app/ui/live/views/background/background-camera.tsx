import { useEffect, useState } from 'react';
import { Button, Column, Row } from '../../../kit/index.ts';
import { videoDevices } from '../../../program/engine/video-devices.ts';
import { chooseCameraBackground } from '../../../program/operations/background.ts';
import { CameraSelect } from '../../../program/views/camera-select.tsx';
import { Slot } from '../../../shell/views/slot.tsx';
import { useEngine } from '../../../shell/views/use-engine.ts';
import { useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { useSignal } from '../../../shell/views/use-signal.ts';
import css from '../parts.module.css';

export function BackgroundCamera() {
  const shell = useShell();
  const engine = useEngine(videoDevices);
  const cameras = useSignal(engine.devices).filter(({ deviceId }) => deviceId);
  const { mode, deviceId, deviceLabel } = useSelected(({ program }) => program.liveBackgroundSelection);
  const [looking, setLooking] = useState(false);
  useEffect(() => engine.follow(), [engine]);

  const chosen = (mode === 'camera' && deviceId) || '';
  const choose = (id: string) => {
    const camera = cameras.find((one) => one.deviceId === id);
    if (camera) shell.run(chooseCameraBackground, camera);
  };
  const refresh = async () => {
    setLooking(true);
    await engine.detectVideoDevices(false);
    setLooking(false);
  };
  return (
    <Column gap={8}>
      <Row style={{ alignItems: 'flex-end' }}>
        <CameraSelect
          label="Camera"
          name="Background camera"
          none="Choose camera"
          missing={`${deviceLabel || 'Saved camera'} (not connected)`}
          value={chosen}
          onChoose={choose}
        />
        <Button busy={looking} onClick={refresh}>
          Refresh cameras
        </Button>
      </Row>
      {cameras.length === 0 && (
        <p className={css.hint}>Connect a camera or USB video capture device, then allow camera access.</p>
      )}
      <Slot name="background-removal" />
    </Column>
  );
}
