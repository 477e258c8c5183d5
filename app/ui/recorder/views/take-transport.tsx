import { Button, CheckBox, Notice, Row, StatusLine } from '../../kit/index.ts';
import { Signal } from '../../shell/signal.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { formatTakeTime } from '../../song/model/time.ts';
import { armedTracks, type RecorderChannel } from '../model/recorder-form.ts';
import css from './takes-view.module.css';
import type { Session } from './use-session.ts';

const noSong = new Signal(false);

type Props = {
  readonly session: Session;
  readonly channels: readonly RecorderChannel[];
  /** Scrolls the timeline to its start. */
  readonly onStart: () => void;
};

export function TakeTransport({ session, channels, onStart }: Props) {
  const { panel, recorder, playback, form, recording, busy, shownTime } = session;
  const songPlays = useSignal(useSignal(panel.song)?.playing ?? noSong);
  const { state, sampleRate } = recorder.status;
  const rate = recording ? sampleRate : (playback.take?.sampleRate ?? sampleRate);
  const isTaken = busy || recording || songPlays;
  const toStart = () => {
    if (!recording) playback.seek(0);
    onStart();
  };
  return (
    <div className={css.bar}>
      <Row>
        <Button aria-label="Scroll recording timeline to start" title="Back to the start  Home" onClick={toStart}>
          |◀
        </Button>
        <Button
          title="Play or pause the take  Space"
          style={{ width: 140 }}
          disabled={isTaken || !playback.take}
          onClick={() => panel.playOrPause()}
        >
          {playback.state === 'playing' ? 'Ⅱ Pause playback' : '▶ Play'}
        </Button>
        <Button
          title="Give the live inputs back  Enter"
          disabled={recording || busy || playback.state === 'stopped'}
          onClick={() => playback.stop()}
        >
          ■ Stop playback
        </Button>
      </Row>
      <Row>
        <Button
          tone="air"
          pressed={recording}
          disabled={isTaken || armedTracks(form, channels).length === 0 || !recorder.multitrack}
          onClick={() => panel.record()}
        >
          ● Record
        </Button>
        <CheckBox
          label="Loop take"
          title="Records the selected bars again and again, and the song plays along"
          disabled={isTaken}
          checked={form.loopTake}
          onChange={({ target }) => panel.form.change({ loopTake: target.checked })}
        />
        <Button
          style={{ width: 76 }}
          disabled={busy || !recording || state === 'stopping' || !panel.canPause}
          onClick={() => recorder.pause()}
        >
          {state === 'paused' ? 'Resume' : 'Pause'}
        </Button>
        <Button disabled={busy || !recording} onClick={() => panel.stopAndSave()}>
          ■ Stop & save
        </Button>
      </Row>
      <Row gap={10}>
        <span role="timer" aria-label="Recording time" className={css.time}>
          {formatTakeTime(shownTime)}
        </span>
        <span className={css.state} data-recording={recording || undefined}>
          {(recording ? state : playback.state).toUpperCase()}
        </span>
      </Row>
      <span className={css.word}>
        {rate > 0 && `${rate / 1000} kHz · `}32-bit float WAV ·{' '}
        {form.tap === 'processed' ? 'Mixer effects included' : 'Clean input, mixer FX excluded'}
      </span>
    </div>
  );
}

function troubleOf({ recorder, playback, recording, error }: Session): string {
  if (error || recording) return error || recorder.failure;
  return playback.state === 'stopped' ? playback.failure || recorder.failure : '';
}

export function SessionNotices({ session }: Pick<Props, 'session'>) {
  const trouble = troubleOf(session);
  return (
    <>
      {trouble && <StatusLine tone="failure">{trouble}</StatusLine>}
      {session.playback.state === 'paused' && (
        <Notice tone="warn">Playback is only paused: the live inputs stay silent until Stop playback.</Notice>
      )}
    </>
  );
}

export function SessionStatus({ session }: Pick<Props, 'session'>) {
  const { recorder, playback, recording } = session;
  const tellsOfTake = playback.state !== 'stopped' || (!recording && playback.take?.tap === 'processed');
  return (
    <footer className={css.status}>
      <StatusLine>{!troubleOf(session) && (tellsOfTake ? playback.message : recorder.status.message)}</StatusLine>
      <span className={css.note}>
        Playback follows mixer routing and monitoring. Bus and master stems are excluded to avoid doubling. Closing
        keeps the transport running.{!recorder.multitrack && ' Requires Corvellan Desktop.'}
      </span>
    </footer>
  );
}
