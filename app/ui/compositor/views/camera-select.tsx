import { Select } from '../../kit/index.ts';
import { videoDevices } from '../../program/engine/video-devices.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSignal } from '../../shell/views/use-signal.ts';

type CameraSelectProps = {
  readonly name: string;
  /** What choosing none means. */
  readonly none: string;
  readonly value: string;
  readonly onChoose: (deviceId: string) => void;
};

export function CameraSelect({ name, none, value, onChoose }: CameraSelectProps) {
  const devices = useSignal(useEngine(videoDevices).devices);
  const isUnlisted = value !== '' && !devices.some(({ deviceId }) => deviceId === value);
  return (
    <Select grow aria-label={name} value={value} onChange={({ target }) => onChoose(target.value)}>
      <option value="">{none}</option>
      {isUnlisted && <option value={value}>Saved camera</option>}
      {devices.map(
        ({ deviceId, label }, index) =>
          deviceId && (
            <option key={deviceId} value={deviceId}>
              {label || `Video device ${index + 1}`}
            </option>
          ),
      )}
    </Select>
  );
}
