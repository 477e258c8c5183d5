import { Choice } from '../../kit/index.ts';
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
  return (
    <Choice
      grow
      label={label}
      aria-label={name}
      of={[
        ['', none],
        ...devices.map(({ deviceId, label }, at) => [deviceId, label || `${unnamed} ${at + 1}`] as const),
      ]}
      value={value}
      missing={missing}
      onValue={onChoose}
    />
  );
}
