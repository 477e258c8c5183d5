import { memo } from 'react';
import { CheckBox, Meter, MeterReading, NameField } from '../../kit/index.ts';
import { mixerEngine } from '../../mixer/engine/mixer.ts';
import type { MixerMeters } from '../../mixer/engine/running-mixer.ts';
import { updateAudioChannel } from '../../mixer/operations/channels.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useShell } from '../../shell/views/use-shell.ts';
import { recorderPanel } from '../engine/recorder-panel.ts';
import type { RecorderChannel } from '../model/recorder-form.ts';
import { RecordingInputPatch } from './recording-input-patch.tsx';
import css from './take-timeline.module.css';

type Props = RecorderChannel & {
  readonly number: number;
  /** Otherwise it is only a track of the open take. */
  readonly isChannel: boolean;
  readonly armed: boolean;
  /** It can be neither armed nor disarmed now. */
  readonly locked: boolean;
};

export const TrackHeading = memo(function TrackHeading({ id, name, mode, number, isChannel, armed, locked }: Props) {
  const shell = useShell();
  const panel = useEngine(recorderPanel);
  const { meters } = useEngine(mixerEngine);
  const level = ({ master, channels }: MixerMeters) => (id === 'master' ? master : channels.get(id));
  return (
    <div className={css.heading}>
      <div className={css.controls}>
        <span className={css.number}>{String(number).padStart(2, '0')}</span>
        <NameField
          aria-label={`Rename ${name}`}
          style={{ gridArea: 'name' }}
          data-track-name={id}
          maxLength={120}
          readOnly={!isChannel || id === 'master'}
          value={name}
          onValue={(typed) => shell.run(updateAudioChannel, id, { name: typed })}
        />
        <CheckBox
          label={<span className={css.arm}>{armed ? '● ARM' : '○ SAFE'}</span>}
          aria-label={`Arm ${name} for recording`}
          style={{ gridArea: 'arm', gap: 4 }}
          disabled={locked}
          checked={armed}
          onChange={({ target }) => panel.arm(id, target.checked)}
        />
        <div className={css.patch}>
          <RecordingInputPatch channelId={id} />
        </div>
        <span className={css.format}>{mode === 'stereo' ? 'Stereo WAV' : 'Mono WAV'}</span>
        <span className={css.reading}>
          <MeterReading source={meters} level={level} floor={-60} />
        </span>
        <Meter aria-label={`${name} input level`} source={meters} level={level} />
      </div>
    </div>
  );
});
