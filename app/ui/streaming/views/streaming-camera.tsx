/*
 * Lets the operator choose the camera for the stream and adjust its colours. Both the select and
 * the detect button end in the same settings update, and the new values come back through the
 * streaming settings. Colour changes take the same path, after being merged with the values now in
 * force.
 */
import { useEffect } from 'react';
import { Button, Row } from '../../kit/index.ts';
import { videoDevices } from '../../program/engine/video-devices.ts';
import { CameraSelect } from '../../program/views/camera-select.tsx';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import { CaptureColorPanels } from '../../video/views/capture-color-panels.tsx';
import { updateStreamingSettings } from '../operations/change-streaming.ts';

/** The camera that is sent in place of Program. */
export function StreamingCamera() {
  const shell = useShell();
  const engine = useEngine(videoDevices);
  const {
    cameraDeviceId = '',
    cameraGrade,
    cameraLut,
    cameraRemoval,
  } = useSelected(({ streaming }) => streaming.settings);
  // Whatever follow returns becomes the effect's cleanup, so it must be the function that ends the
  // following.
  useEffect(() => engine.follow(), [engine]);

  const choose = (id: string) => shell.run(updateStreamingSettings, { cameraDeviceId: id });
  const detect = async () => {
    const found = (await engine.detectVideoDevices(false)) ?? [];
    // Read from the shell after the wait, because the choice may have changed during detection.
    // With cameras A and B found and B chosen, B stays; if the chosen one is gone, A is taken. An
    // empty result leaves the setting untouched.
    const chosen = found.find(({ deviceId }) => deviceId === shell.state.streaming.settings.cameraDeviceId) ?? found[0];
    if (chosen) choose(chosen.deviceId);
  };
  const colors = { grade: cameraGrade, lut: cameraLut, removal: cameraRemoval };
  return (
    <>
      <Row style={{ alignItems: 'flex-end' }}>
        <CameraSelect
          label="Streaming camera"
          name="Streaming camera"
          none="Choose camera"
          value={cameraDeviceId}
          onChoose={choose}
        />
        <Button onClick={detect}>Detect cameras</Button>
      </Row>
      <CaptureColorPanels
        gradeTitle="Camera color grading"
        value={colors}
        report={shell.say}
        onChange={(part) => {
          // A change carries only the parts that differ, so the others are filled in from the
          // current colours before all three are written.
          const { grade, lut, removal } = { ...colors, ...part };
          shell.run(updateStreamingSettings, { cameraGrade: grade, cameraLut: lut, cameraRemoval: removal });
        }}
      />
    </>
  );
}
