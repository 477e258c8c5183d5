/*
 * Draws the controls above and around the arrangement: adding tracks, the grid, the song's length,
 * the MIDI keyboard and the recording options. Two kinds of state are changed here. The length
 * belongs to the song and goes through `studio.edit`, while the grid, capture point, quantizing
 * and mix tail are view settings changed with `view.change`. Work that needs the engine or devices
 * is handed to `studio.run`, and the controls read the locked, busy and recording states to
 * disable themselves.
 */
import { isWithin } from '../../../shared/check.ts';
import { Button, CheckBox, Choice, Disclosure, NumberField, Row } from '../../kit/index.ts';
import { mixerEngine } from '../../mixer/engine/mixer.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSignal } from '../../shell/views/use-signal.ts';
import { BEATS_A_BAR, LONGEST_SONG } from '../model/arrangement.ts';
import { lengthenTo, setSongLength } from '../model/song-edits.ts';
import css from './song-studio.module.css';
import { useBusy, useLocked, useRecording, useSong, useStudio, useView } from './use-studio.ts';

/**
 * `kind` and `name` are passed to `addTrack`; `label` is only the button's text. `as const` keeps
 * each `kind` a literal type instead of a plain string.
 */
const newTracks = [
  { kind: 'audio', label: '+ Audio track', name: 'Audio track' },
  { kind: 'instrument', label: '+ Instrument track', name: 'Instrument' },
  { kind: 'sequencer', label: '+ Drum sequencer', name: 'Drum sequencer' },
] as const;

/** Beats. */
const grids = [
  [1, 'Quarter'],
  [0.5, 'Eighth'],
  [0.25, 'Sixteenth'],
  [0.125, '32nd'],
  [1 / 3, 'Triplet'],
] as const;
/**
 * The keys are what the view stores as `tap`. The texts serve twice, in the choice and in the line
 * that sums up the options.
 */
const taps = { raw: 'Clean input', processed: 'With mixer effects' };

/**
 * The grid stays open to change while the song is locked, since it is a view setting and not part
 * of the song.
 */
export function AddBar() {
  const studio = useStudio();
  // `length` is in beats, but the field shows bars: it is divided by `BEATS_A_BAR` for display and
  // multiplied again on the way back. What is shown is rounded to two decimals, the song's own
  // length is not.
  const [locked, length, grid] = [useLocked(), useSong('length'), useView('grid')];
  return (
    <div className={css.bar}>
      <Row>
        {newTracks.map(({ kind, label, name }) => (
          <Button key={kind} disabled={locked} onClick={() => studio.run(() => studio.tracks.addTrack(kind, name))}>
            {label}
          </Button>
        ))}
      </Row>
      <Choice<number> label="Grid" of={grids} value={grid} onValue={(beats) => studio.view.change({ grid: beats })} />
      <Row>
        <NumberField
          loose
          label="Length (bars)"
          aria-label="Song length bars"
          {...{
            min: 1,
            max: LONGEST_SONG / BEATS_A_BAR,
            value: Number((length / BEATS_A_BAR).toFixed(2)),
            disabled: locked,
          }}
          onValue={(bars) => bars >= 1 && studio.edit(setSongLength(bars * BEATS_A_BAR))}
        />
        <Button disabled={locked} onClick={() => studio.edit(lengthenTo(length + 32 * BEATS_A_BAR))}>
          + 32 bars
        </Button>
      </Row>
      <KeyboardConnection />
    </div>
  );
}

/**
 * `inputs` has three states: nothing before a connection, an empty list when connected with no
 * keyboard found, and a filled list. An empty list is truthy, so it still shows `connected`.
 */
function KeyboardConnection() {
  const studio = useStudio();
  const inputs = useSignal(studio.keyboard.inputs);
  // An empty list and a missing one both give the waiting text here; the missing one is told apart
  // where the hint is drawn.
  const connected = inputs?.length ? `${inputs.length} MIDI input(s) connected` : 'Waiting for MIDI keyboard';
  // The engine is awaited first, so the keyboard is connected only once that has succeeded. A
  // failure in either step rejects the promise that `studio.run` gets.
  const connect = async () => {
    await studio.tracks.prepareStudioEngine();
    await studio.keyboard.connectMidiKeyboard();
  };
  return (
    <Row>
      <Button disabled={useBusy()} onClick={() => studio.run(connect)}>
        Connect MIDI keyboard
      </Button>
      <span className={css.hint}>{inputs ? connected : 'MIDI keyboard disconnected'}</span>
    </Row>
  );
}

/** What is set once for a session of recording. */
export function RecordingOptions() {
  const studio = useStudio();
  const { view } = studio;
  const mixer = useEngine(mixerEngine);
  const [locked, busy, recording] = [useLocked(), useBusy(), useRecording()];
  // The first two are disabled while the song is locked; quantizing can be switched at any time.
  // The mix tail is checked against 0 to 10 again in its handler, so a typed 12 changes nothing.
  const [tap, mixTail, quantizes] = [useView('tap'), useView('mixTail'), useView('quantizesRecording')];
  return (
    <Disclosure
      title="Recording options"
      state={`${taps[tap]} · MIDI ${quantizes ? 'quantized' : 'as played'} · ${mixTail} s mix tail`}
    >
      <div className={css.bar}>
        <Choice
          label="Capture"
          of={taps}
          value={tap}
          disabled={locked}
          onValue={(chosen) => view.change({ tap: chosen })}
        />
        <CheckBox
          label="Quantize MIDI while recording"
          checked={quantizes}
          onChange={({ target }) => view.change({ quantizesRecording: target.checked })}
        />
        <NumberField
          loose
          label="Mix tail (s)"
          aria-label="Mix tail seconds"
          {...{ min: 0, max: 10, value: mixTail, disabled: locked }}
          onValue={(seconds) => isWithin(0, 10)(seconds) && view.change({ mixTail: seconds })}
        />
        <Button disabled={busy || recording} onClick={() => studio.run(() => mixer.detectAudioDevices())}>
          Refresh audio inputs
        </Button>
      </div>
    </Disclosure>
  );
}
