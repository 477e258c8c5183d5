import { memo } from 'react';
import { isOneOf } from '../../../../shared/check.ts';
import { Button, CheckBox, Row, Select, TextField } from '../../../kit/index.ts';
import { channelOf } from '../../../mixer/model/mixer-state.ts';
import { selectAudioChannel, updateAudioChannel } from '../../../mixer/operations/channels.ts';
import { RecordingInputPatch } from '../../../recorder/views/recording-input-patch.tsx';
import { restorePanel, toggleMinimizedPanel } from '../../../shell/operations/panels.ts';
import { useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { defaultSongTrack, LONGEST_NAME, type SongTrack, trackKinds } from '../../model/arrangement.ts';
import { instrumentNameOf } from '../../model/instruments.ts';
import { patchSongTrack } from '../../model/song-edits.ts';
import { useBusy, useLocked, useRecording, useStudio } from '../use-studio.ts';
import css from './arrangement.module.css';

const MIXER_PANEL = 'audio-mixer';
const kindNames = { audio: 'Audio', instrument: 'Instrument', sequencer: 'Sequencer' };

type TrackHeaderProps = {
  readonly id: string /** Absent while the song doesn't know the channel. */;
  readonly track?: SongTrack;
};

export const TrackHeader = memo(function TrackHeader({ id, track = defaultSongTrack('audio') }: TrackHeaderProps) {
  const [shell, studio] = [useShell(), useStudio()];
  const name = useSelected(({ mixer }) => channelOf(mixer, id)?.name ?? '');
  const [locked, busy, recording] = [useLocked(), useBusy(), useRecording()];

  const select = () => {
    const { selectedClip, engine, view } = studio;
    view.change({ track: id, clip: selectedClip?.track === id ? selectedClip.id : undefined });
    if (!engine.song.tracks[id]) studio.edit(patchSongTrack(id, {}));
  };
  const setMonitor = (monitor: boolean) =>
    studio.run(async () => {
      await studio.tracks.prepareStudioEngine();
      studio.engine.edit(patchSongTrack(id, { monitor }));
    });
  const openEffects = () => {
    const { hiddenWindows, minimizedWindows } = shell.state.workspace;
    if (hiddenWindows.includes(MIXER_PANEL)) shell.run(restorePanel, MIXER_PANEL);
    if (minimizedWindows.includes(MIXER_PANEL)) shell.run(toggleMinimizedPanel, MIXER_PANEL);
    shell.run(selectAudioChannel, id);
    // Its strip listens once it is drawn.
    requestAnimationFrame(() => dispatchEvent(new CustomEvent('corvellan-open-track-effects', { detail: id })));
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: pressing any control in it by key clicks it too
    <div className={css.header} onClick={select}>
      <Row gap={4}>
        <TextField
          grow
          aria-label={`Song track name ${name}`}
          value={name}
          maxLength={LONGEST_NAME}
          onChange={({ target }) => shell.run(updateAudioChannel, id, { name: target.value })}
        />
        <Button title="Effects of this track" onClick={openEffects}>
          FX
        </Button>
      </Row>
      <Row gap={10}>
        <Select
          grow
          aria-label={`Track type ${name}`}
          value={track.kind}
          disabled={locked}
          onChange={({ target: { value } }) =>
            isOneOf(trackKinds)(value) && studio.run(() => studio.tracks.setKind(id, value))
          }
        >
          {trackKinds.map((kind) => (
            <option key={kind} value={kind}>
              {kindNames[kind]}
            </option>
          ))}
        </Select>
        <CheckBox
          label={<span className={track.armed ? css.armed : undefined}>●</span>}
          aria-label={`Arm song ${name}`}
          title="Arm for recording"
          checked={track.armed}
          disabled={recording}
          onChange={({ target }) => studio.edit(patchSongTrack(id, { armed: target.checked }))}
        />
        <CheckBox
          label="♪"
          aria-label={`Input monitoring ${name}`}
          title="Hear what comes in"
          checked={track.monitor}
          disabled={busy || recording}
          onChange={({ target }) => setMonitor(target.checked)}
        />
      </Row>
      {track.kind === 'audio' ? (
        <div className={css.input}>
          <RecordingInputPatch channelId={id} />
        </div>
      ) : (
        <small>{instrumentNameOf(track)}</small>
      )}
    </div>
  );
});
