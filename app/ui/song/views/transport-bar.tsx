import { Button, CheckBox, NumberField, Row, Slider } from '../../kit/index.ts';
import { names } from '../../kit/names.ts';
import { ZOOM } from '../engine/studio-view.ts';
import { formatPosition, setSongTempo } from '../model/arrangement.ts';
import { patchSong } from '../model/song-edits.ts';
import css from './song-studio.module.css';
import { useBusy, useLocked, useOfStudio, useRecording, useSong, useStudio, useView } from './use-studio.ts';

export function TransportBar() {
  const studio = useStudio();
  const { view } = studio;
  const [locked, recording] = [useLocked(), useRecording()];
  const [tempo, metronome, loop] = [useSong('tempo'), useSong('metronome'), useSong('loop')];
  const [length, loopStart, loopEnd] = [useSong('length'), useSong('loopStart'), useSong('loopEnd')];
  const [zoom, follow] = [useView('zoom'), useView('follow')];
  const field = { loose: true, disabled: locked };
  return (
    <div className={names(css.bar, css.transport)}>
      <TransportButtons />
      <Position />
      <NumberField
        {...field}
        label="Tempo"
        aria-label="Song tempo"
        min={20}
        max={300}
        value={tempo}
        onValue={(wanted) => studio.edit((song) => setSongTempo(song, wanted))}
      />
      <CheckBox
        label="Click"
        title="Heard with the MON channels, never in the master  C"
        checked={metronome}
        disabled={recording}
        onChange={({ target }) => studio.edit(patchSong({ metronome: target.checked }))}
      />
      <Row gap={8} title="Drag ruler to loop selected bars">
        <CheckBox
          label="Loop"
          checked={loop}
          disabled={locked}
          onChange={({ target }) => studio.edit(patchSong({ loop: target.checked }))}
        />
        <NumberField
          {...field}
          label="Start"
          aria-label="Loop start beat"
          {...{ min: 0, max: loopEnd - 0.25, step: 0.25, value: loopStart }}
          onValue={(beat) => studio.edit(patchSong({ loopStart: beat }))}
        />
        <NumberField
          {...field}
          label="End"
          aria-label="Loop end beat"
          {...{ min: loopStart + 0.25, max: length, step: 0.25, value: loopEnd }}
          onValue={(beat) => studio.edit(patchSong({ loopEnd: beat }))}
        />
      </Row>
      <CheckBox
        label="Follow playhead"
        checked={follow}
        onChange={({ target }) => view.change({ follow: target.checked })}
      />
      <Slider
        {...ZOOM}
        label="Zoom"
        aria-label="Song timeline zoom"
        value={zoom}
        onChange={({ target }) => view.change({ zoom: target.valueAsNumber })}
      />
    </div>
  );
}

function TransportButtons() {
  const studio = useStudio();
  const [busy, locked, recording] = [useBusy(), useLocked(), useRecording()];
  const playing = useOfStudio(({ engine }) => engine.state === 'playing');
  const masterMix = useOfStudio(() => studio.recording.run.get()?.masterMix);
  return (
    <Row>
      <Button title="To the beginning  Home" disabled={busy || recording} onClick={() => studio.seek(0)}>
        |◀
      </Button>
      <Button
        tone="primary"
        title="Play or pause  Space"
        style={{ width: 80 }}
        disabled={busy || recording}
        onClick={() => studio.playOrPause()}
      >
        {playing ? 'Ⅱ Pause' : '▶ Play'}
      </Button>
      <Button title="Stop  Enter" disabled={busy} onClick={() => studio.stop()}>
        ■ Stop
      </Button>
      <Button
        tone="air"
        title="Record the armed tracks  R"
        pressed={masterMix === false}
        disabled={locked}
        onClick={() => studio.record(false)}
      >
        ● Record armed
      </Button>
      <Button tone="air" pressed={masterMix === true} disabled={locked} onClick={() => studio.record(true)}>
        Record master mix…
      </Button>
    </Row>
  );
}

function Position() {
  const position = useOfStudio(({ engine }) => formatPosition(engine.position));
  return (
    <span role="timer" aria-label="Song position" title="Bar and beat" className={css.position}>
      {position}
    </span>
  );
}
