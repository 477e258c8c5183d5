/*
 * Puts the tools that act on the whole mixer in one window: track selection, the MIDI bank, the
 * VST3 library and the routing console. The selection and bank sections read their numbers from
 * the shell's state and change it by running operations, so they hold no copy that could fall
 * behind.
 */
import { controlMappingProps } from '../../control/model/control-mapping.ts';
import { vst3Library } from '../../effects/engine/vst3-library.ts';
import { Vst3LibraryPanel } from '../../effects/views/vst3-library-panel.tsx';
import { Button, Choice, Column, Row } from '../../kit/index.ts';
import { AudioToolWindow } from '../../shell/views/audio-tool-window.tsx';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useRun, useSelected, useShell } from '../../shell/views/use-shell.ts';
import { selectedTracks } from '../model/mixer-state.ts';
import { changeMixer } from '../operations/change-mixer.ts';
import { midiBankOf, stepAudioMidiBank } from '../operations/controller-bank.ts';
import { selectTracks, updateTracks } from '../operations/selection.ts';
import css from './audio-tools.module.css';
import { RoutingConsole } from './routing-console.tsx';

/**
 * The frame's props go straight to the window, which alone deals with hiding and closing; the
 * tools inside receive neither.
 */
export function AudioTools(frame: { readonly hidden: boolean; readonly onClose: () => void }) {
  const library = useEngine(vst3Library);
  return (
    <AudioToolWindow {...frame} kind="fx" title="Audio tools" width={680}>
      <TrackSelection />
      <MidiBank />
      <div className={css.tool}>
        <Vst3LibraryPanel library={library} />
      </div>
      <RoutingConsole />
    </AudioToolWindow>
  );
}

function TrackSelection() {
  const shell = useShell();
  // Only the number is needed for drawing; the tracks themselves are read when a button is
  // pressed.
  const count = useSelected(({ mixer }) => selectedTracks(mixer).length);
  // Reads the selection from the state at the click, so it acts on the tracks selected then, not
  // on those of an earlier draw.
  const mute = (mute: boolean) => shell.run(updateTracks, selectedTracks(shell.state.mixer), { mute });
  // Selecting all passes the id of each channel present at the click, and clearing passes an empty
  // list. Both mute buttons are disabled at a count of zero.
  return (
    <section className={css.tool} aria-label="Audio track selection">
      <h3>{count} tracks selected</h3>
      <Row wrap>
        <Button
          onClick={() =>
            shell.run(
              selectTracks,
              shell.state.mixer.channels.map(({ id }) => id),
            )
          }
        >
          Select all tracks
        </Button>
        <Button onClick={useRun(selectTracks, [])}>Clear track selection</Button>
        <Button disabled={count === 0} onClick={() => mute(true)}>
          Mute selected tracks
        </Button>
        <Button disabled={count === 0} onClick={() => mute(false)}>
          Unmute selected tracks
        </Button>
      </Row>
    </section>
  );
}

function MidiBank() {
  const shell = useShell();
  // Counted from 0 but shown from 1. With 20 channels and a width of 8, bank 2 reads "MIDI bank 3:
  // channels 17–20", because the end, 24, is cut to the channel count.
  const bank = useSelected(({ mixer }) => midiBankOf(mixer));
  // A new width sends the bank back to 0 in the same change, since a bank number covers other
  // channels at another width: bank 2 starts at channel 17 with 8 strips, but at 19 with 9.
  const width = useSelected(({ mixer }) => mixer.midiWidth);
  // Also limits the next button: with 16 channels and a width of 8, bank 1 ends at exactly 16, so
  // no empty third bank is offered.
  const count = useSelected(({ mixer }) => mixer.channels.length);
  // `useRun` is called as a hook while drawing, so the two bank buttons must not be put behind a
  // condition.
  return (
    <section className={css.tool} aria-label="MIDI mixer bank">
      <h3>
        MIDI bank {bank + 1}: channels {bank * width + 1}–{Math.min(count, (bank + 1) * width)}
      </h3>
      <Column>
        <Row wrap style={{ alignItems: 'end' }}>
          <Button
            {...controlMappingProps('audio.bank-previous')}
            disabled={bank === 0}
            onClick={useRun(stepAudioMidiBank, -1)}
          >
            Previous MIDI bank
          </Button>
          <Button
            {...controlMappingProps('audio.bank-next')}
            disabled={(bank + 1) * width >= count}
            onClick={useRun(stepAudioMidiBank, 1)}
          >
            Next MIDI bank
          </Button>
          <Choice
            label="Controller strips"
            of={[8, 9]}
            value={width}
            onValue={(midiWidth) => shell.run(changeMixer, { midiWidth, midiBank: 0 })}
          />
        </Row>
        <p className={css.note}>
          Right-click a fader or M to learn a fixed channel. Bank slot mappings are in MIDI Controller Mapping. No input
          is armed by MIDI.
        </p>
      </Column>
    </section>
  );
}
