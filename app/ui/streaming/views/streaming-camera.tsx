import { useEffect } from 'react';
import { Button, Row, Select } from '../../kit/index.ts';
import { videoDevices } from '../../program/engine/video-devices.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { cameraName } from '../../video/model/video-device.ts';
import { CaptureColorPanels } from '../../video/views/capture-color-panels.tsx';
import { updateStreamingSettings } from '../operations/change-streaming.ts';

/** The camera that is sent in place of Program. */
export function StreamingCamera() {
  const shell = useShell();
  const engine = useEngine(videoDevices);
  const cameras = useSignal(engine.devices).filter(({ deviceId }) => deviceId);
  const {
    cameraDeviceId = '',
    cameraGrade,
    cameraLut,
    cameraRemoval,
  } = useSelected(({ streaming }) => streaming.settings);
  useEffect(() => engine.follow(), [engine]);

  const choose = (id: string) => shell.run(updateStreamingSettings, { cameraDeviceId: id });
  const detect = async () => {
    const found = (await engine.detectVideoDevices(false)) ?? [];
    const chosen = found.find(({ deviceId }) => deviceId === shell.state.streaming.settings.cameraDeviceId) ?? found[0];
    if (chosen) choose(chosen.deviceId);
  };
  const colors = { grade: cameraGrade, lut: cameraLut, removal: cameraRemoval };
  return (
    <>
      <Row style={{ alignItems: 'flex-end' }}>
        <Select grow label="Streaming camera" value={cameraDeviceId} onChange={({ target }) => choose(target.value)}>
          <option value="">Choose camera</option>
          {cameras.map((camera, index) => (
            <option key={camera.deviceId} value={camera.deviceId}>
              {cameraName(camera, index)}
            </option>
          ))}
        </Select>
        <Button onClick={detect}>Detect cameras</Button>
      </Row>
      <CaptureColorPanels
        gradeTitle="Camera color grading"
        value={colors}
        report={shell.say}
        onChange={(part) => {
          const { grade, lut, removal } = { ...colors, ...part };
          shell.run(updateStreamingSettings, { cameraGrade: grade, cameraLut: lut, cameraRemoval: removal });
        }}
      />
    </>
  );
}
