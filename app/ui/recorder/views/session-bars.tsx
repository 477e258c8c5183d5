import { isTakeTempo, MOST_TAKE_TRACKS } from '../../../shared/take-manifest.ts';
import { Badge, Button, CheckBox, Choice, NumberField, Row, Slider, TextField } from '../../kit/index.ts';
import { ALL_TRACKS, armedTracks, LONGEST_TAKE_NAME, type RecorderChannel, ZOOM } from '../model/recorder-form.ts';
import css from './takes-view.module.css';
import type { Session } from './use-session.ts';

type Props = { readonly session: Session; readonly channels: readonly RecorderChannel[] };

function StateBadge({ recorder: { status, timeline } }: Pick<Session, 'recorder'>) {
  if (status.state !== 'idle') {
    return <Badge tone={status.state === 'recording' ? 'live' : 'warn'}>{status.state.toUpperCase()}</Badge>;
  }
  if (status.isSaved) return <Badge tone="ready">TAKE SAVED</Badge>;
  return <Badge>{timeline ? 'TAKE STOPPED' : 'READY'}</Badge>;
}

/** What the next take is called, and where it goes. */
export function SessionBar({ session: { panel, recorder, form, recording, busy }, channels }: Props) {
  const noFiles = recording || busy || !recorder.multitrack;
  return (
    <>
      <Row gap={8} grow style={{ minWidth: 'fit-content' }}>
        <span className={css.word}>MULTITRACK SESSION</span>
        <strong className={css.takeName}>{recording ? recorder.timeline?.name : form.name}</strong>
        <StateBadge recorder={recorder} />
        <span className={css.word}>{armedTracks(form, channels).length} tracks armed</span>
      </Row>
      <Row>
        <Button disabled={noFiles} onClick={() => panel.openTake()}>
          Open take…
        </Button>
        <Button disabled={noFiles} onClick={() => panel.chooseFolder()}>
          Choose recording folder
        </Button>
        <span className={css.folder} title="Recording folder">
          {recorder.status.folder || 'No folder selected'}
        </span>
      </Row>
      <Row>
        <TextField
          aria-label="Take name"
          title="Take name"
          placeholder="Take name"
          style={{ width: 160 }}
          maxLength={LONGEST_TAKE_NAME}
          disabled={recording}
          value={form.name}
          onChange={({ target }) => panel.form.change({ name: target.value })}
        />
        <span className={css.word}>Capture</span>
        <Choice
          aria-label="Recording capture point"
          disabled={recording}
          of={{ raw: 'Clean input / before mixer effects', processed: 'Processed / post-fader' }}
          value={form.tap}
          onValue={(tap) => panel.form.change({ tap })}
        />
      </Row>
    </>
  );
}

export function SessionTools({ session, channels }: Props) {
  const { panel, playback, form, recording, busy, selection, loopCapture } = session;
  const barOf = (beat: number): number => Number((((loopCapture?.start ?? 0) + beat) / 4 + 1).toFixed(2));
  const isRunning = recording || playback.state !== 'stopped';
  const armAll = () => panel.form.change({ selected: channels.slice(0, MOST_TAKE_TRACKS).map(({ id }) => id) });
  return (
    <>
      <Row>
        <span className={css.word}>Playback</span>
        <Choice
          aria-label="Playback source"
          style={{ width: 214 }}
          disabled={isRunning || busy}
          of={[
            [ALL_TRACKS, 'Source tracks through mixer'],
            ...(playback.take?.tracks ?? []).map(({ id, name }) => [id, `Solo recorded stem: ${name}`] as const),
          ]}
          value={form.playbackSource}
          onValue={(playbackSource) => panel.form.change({ playbackSource })}
        />
      </Row>
      <Row>
        <Button disabled={recording} onClick={armAll}>
          Arm all (up to 128)
        </Button>
        <Button disabled={recording} onClick={() => panel.form.change({ selected: [] })}>
          Disarm all
        </Button>
      </Row>
      <Row>
        <span className={css.word}>Zoom</span>
        <Slider
          aria-label="Recording timeline zoom"
          style={{ width: 100 }}
          {...ZOOM}
          step={5}
          value={form.zoom}
          onChange={({ target }) => panel.form.change({ zoom: target.valueAsNumber })}
        />
      </Row>
      <CheckBox
        label="Follow recording"
        checked={form.follow}
        onChange={({ target }) => panel.form.change({ follow: target.checked })}
      />
      <Row>
        <CheckBox
          label="Loop selection"
          title="Loop multitrack range"
          disabled={recording || busy}
          checked={form.loop}
          onChange={({ target }) => panel.setLoop(target.checked)}
        />
        <span className={css.word}>Tempo</span>
        <NumberField
          aria-label="Take tempo"
          style={{ width: 64 }}
          loose
          min={20}
          max={300}
          disabled={isRunning}
          value={form.tempo}
          onValue={(tempo) => isTakeTempo(tempo) && panel.form.change({ tempo })}
        />
        <span className={css.word}>
          Drag ruler to select bars · {barOf(selection.start)}–{barOf(selection.end)}
        </span>
      </Row>
    </>
  );
}
