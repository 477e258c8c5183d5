import { Select } from '../../kit/index.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { videoDevices } from '../engine/video-devices.ts';

type CameraSelectProps = {
  readonly name: string;
  /** The words above it. */
  readonly label?: string;
  /** What choosing none means. */
  readonly none: string;
  /** Stands for a chosen camera that isn't there. */
  readonly missing?: string;
  /** What a camera is called that doesn't tell its name; its number follows. */
  readonly unnamed?: string;
  readonly offers?: (deviceId: string) => boolean;
  readonly value: string;
  readonly onChoose: (deviceId: string) => void;
};

/** Every camera that the program knows, those of the network too. */
export function CameraSelect(props: CameraSelectProps) {
  const { name, label, none, missing = 'Saved camera', unnamed = 'Camera', offers, value, onChoose } = props;
  const devices = useSignal(useEngine(videoDevices).devices).filter(
    ({ deviceId }) => deviceId && (offers?.(deviceId) ?? true),
  );
  const isUnlisted = value !== '' && !devices.some(({ deviceId }) => deviceId === value);
  return (
    <Select grow label={label} aria-label={name} value={value} onChange={({ target }) => onChoose(target.value)}>
      <option value="">{none}</option>
      {isUnlisted && <option value={value}>{missing}</option>}
      {devices.map(({ deviceId, label }, index) => (
        <option key={deviceId} value={deviceId}>
          {label || `${unnamed} ${index + 1}`}
        </option>
      ))}
    </Select>
  );
}
