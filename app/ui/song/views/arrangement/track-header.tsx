/*
 * Draws the left end of a track's row: its name, effects button, type, arming, monitoring and
 * either the input patch or the instrument's name. It joins two stores under one id: the name
 * belongs to the mixer channel and is changed through the shell, the rest to the song's track and
 * is changed through the studio. Clicks on any control bubble to the header, so using one also
 * selects the track.
 */
import { memo } from 'react';
import { Button, CheckBox, Choice, NameField, Row } from '../../../kit/index.ts';
import { channelOf } from '../../../mixer/model/mixer-state.ts';
import { selectAudioChannel, updateAudioChannel } from '../../../mixer/operations/channels.ts';
import { RecordingInputPatch } from '../../../recorder/views/recording-input-patch.tsx';
import { restorePanel, toggleMinimizedPanel } from '../../../shell/operations/panels.ts';
import { useSelected, useShell } from '../../../shell/views/use-shell.ts';
import { defaultSongTrack, LONGEST_NAME, type SongTrack } from '../../model/arrangement.ts';
import { instrumentNameOf } from '../../model/instruments.ts';
import { patchSongTrack } from '../../model/song-edits.ts';
import { useBusy, useLocked, useRecording, useStudio } from '../use-studio.ts';
import css from './arrangement.module.css';

/**
 * The panel's id in the workspace's lists of hidden and minimized windows.
 */
const MIXER_PANEL = 'audio-mixer';
const kindNames = { audio: 'Audio', instrument: 'Instrument', sequencer: 'Sequencer' };

type TrackHeaderProps = {
  readonly id: string;
  /** Absent while the song doesn't know the channel. */
  readonly track?: SongTrack;
};

/**
 * A channel the song has no entry for is shown as an audio track with default settings. This
 * default is for drawing only and isn't written to the song.
 */
export const TrackHeader = memo(function TrackHeader({ id, track = defaultSongTrack('audio') }: TrackHeaderProps) {
  const [shell, studio] = [useShell(), useStudio()];
  // Empty if the channel is gone from the mixer, so the labels built from it still work.
  const name = useSelected(({ mixer }) => channelOf(mixer, id)?.name ?? '');
  const [locked, busy, recording] = [useLocked(), useBusy(), useRecording()];

  const select = () => {
    const { selectedClip, engine, view } = studio;
    // A chosen clip is kept only if it lies on this track; otherwise the selection would name one
    // track and a clip of another.
    view.change({ track: id, clip: selectedClip?.track === id ? selectedClip.id : undefined });
    // The empty patch changes no setting; it is there for a channel that has no entry in the song
    // yet.
    if (!engine.song.tracks[id]) studio.edit(patchSongTrack(id, {}));
  };
  const setMonitor = (monitor: boolean) =>
    studio.run(async () => {
      // Awaited before the edit, so monitoring is not switched in the song if the engine can't be
      // prepared.
      await studio.tracks.prepareStudioEngine();
      studio.engine.edit(patchSongTrack(id, { monitor }));
    });
  // The panel has to be on screen before its strip can respond: it is restored and unfolded, the
  // channel is chosen, and the event follows in the next frame.
  const openEffects = () => {
    // Both lists are read before anything is run, so the second test sees the state from before
    // the panel was restored.
    const { hiddenWindows, minimizedWindows } = shell.state.workspace;
    if (hiddenWindows.includes(MIXER_PANEL)) shell.run(restorePanel, MIXER_PANEL);
    // The operation toggles, so without this test it would minimize a panel that is open.
    if (minimizedWindows.includes(MIXER_PANEL)) shell.run(toggleMinimizedPanel, MIXER_PANEL);
    shell.run(selectAudioChannel, id);
    // Its strip listens once it is drawn.
    requestAnimationFrame(() => dispatchEvent(new CustomEvent('corvellan-open-track-effects', { detail: id })));
  };

  return (
    // biome-ignore lint/a11y/noStaticElementInteractions lint/a11y/useKeyWithClickEvents: pressing any control in it by key clicks it too
    <div className={css.header} onClick={select}>
      <Row gap={4}>
        <NameField
          grow
          aria-label={`Song track name ${name}`}
          value={name}
          maxLength={LONGEST_NAME}
          onValue={(typed) => shell.run(updateAudioChannel, id, { name: typed })}
        />
        <Button title="Effects of this track" onClick={openEffects}>
          FX
        </Button>
      </Row>
      <Row gap={10}>
        <Choice
          grow
          aria-label={`Track type ${name}`}
          of={kindNames}
          value={track.kind}
          disabled={locked}
          onValue={(kind) => studio.run(() => studio.tracks.setKind(id, kind))}
        />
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
