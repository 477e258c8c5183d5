import { clamp } from '../../../shared/clamp.ts';
import { Choice } from '../../kit/index.ts';
import { type AudioChannel, type ChannelInput, widthOf } from '../model/channel.ts';

type InputSelectsProps = {
  readonly channel: Pick<AudioChannel, 'mode' | 'inputSource' | 'inputIndex'>;
  /** How many inputs its source has. */
  readonly count: number;
  /** The lists' accessible names. */
  readonly widthName: string;
  readonly inputName: string;
  readonly disabled?: boolean;
  /** A take records it: another width would end it. */
  readonly isRecorded?: boolean;
  readonly onChange: (fields: Partial<ChannelInput>) => void;
};

/** Whether a channel is mono or stereo, and which of its source's inputs it takes. */
export function InputSelects({
  channel,
  count,
  widthName,
  inputName,
  disabled,
  isRecorded,
  onChange,
}: InputSelectsProps) {
  const { mode, inputSource, inputIndex } = channel;
  const stereo = mode === 'stereo';
  const changeMode = (wanted: AudioChannel['mode']) =>
    onChange({ mode: wanted, inputIndex: clamp(inputIndex, 0, Math.max(0, count - widthOf({ mode: wanted }))) });
  return (
    <>
      <Choice
        aria-label={widthName}
        disabled={disabled}
        of={{ mono: 'Mono', stereo: 'Stereo' }}
        value={mode}
        onValue={changeMode}
        {...(isRecorded && { disabled: true, title: 'It is being recorded: its width stays until “Stop & save”' })}
      />
      <Choice
        aria-label={inputName}
        disabled={disabled || inputSource === 'none'}
        of={Array.from({ length: count }, (_, index) => [
          index,
          stereo ? `Inputs ${index + 1}–${Math.min(index + 2, count)}` : `Input ${index + 1}`,
          { disabled: stereo && index >= count - 1 },
        ])}
        value={inputIndex}
        // It is silent, and must not look as if it had the first input.
        missing={inputSource === 'none' ? 'No input' : `No input ${inputIndex + 1}`}
        onValue={(chosen) => onChange({ inputIndex: chosen })}
      />
    </>
  );
}
