import { clamp } from '../../../shared/clamp.ts';
import { Select } from '../../kit/index.ts';
import { type AudioChannel, type ChannelInput, widthOf } from '../model/channel.ts';

type InputSelectsProps = {
  readonly channel: Pick<AudioChannel, 'mode' | 'inputSource' | 'inputIndex'>;
  /** How many inputs its source has. */
  readonly count: number;
  /** The lists' accessible names. */
  readonly widthName: string;
  readonly inputName: string;
  readonly disabled?: boolean;
  readonly onChange: (fields: Partial<ChannelInput>) => void;
};

/** Whether a channel is mono or stereo, and which of its source's inputs it takes. */
export function InputSelects({ channel, count, widthName, inputName, disabled, onChange }: InputSelectsProps) {
  const { mode, inputSource, inputIndex } = channel;
  const stereo = mode === 'stereo';
  const changeMode = (wanted: AudioChannel['mode']) =>
    onChange({ mode: wanted, inputIndex: clamp(inputIndex, 0, Math.max(0, count - widthOf({ mode: wanted }))) });
  return (
    <>
      <Select
        aria-label={widthName}
        disabled={disabled}
        value={mode}
        onChange={({ target }) => changeMode(target.value === 'stereo' ? 'stereo' : 'mono')}
      >
        <option value="mono">Mono</option>
        <option value="stereo">Stereo</option>
      </Select>
      <Select
        aria-label={inputName}
        disabled={disabled || inputSource === 'none'}
        value={inputIndex}
        onChange={({ target }) => onChange({ inputIndex: Number(target.value) })}
      >
        {Array.from({ length: count }, (_, index) => index).map((index) => (
          <option key={index} value={index} disabled={stereo && index >= count - 1}>
            {stereo ? `Inputs ${index + 1}–${Math.min(index + 2, count)}` : `Input ${index + 1}`}
          </option>
        ))}
        {/* It is silent, and must not look as if it had the first input. */}
        {inputIndex >= count && (
          <option value={inputIndex} disabled>
            {inputSource === 'none' ? 'No input' : `No input ${inputIndex + 1}`}
          </option>
        )}
      </Select>
    </>
  );
}
