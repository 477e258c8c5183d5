/*
 * Offers the settings for new notes and a keyboard on screen that plays the chosen sound.
 * NoteOptions writes note length, velocity and octave to the shared view, where other editors read
 * them too, such as the drum sequencer for the velocity of a new note. ScreenKeyboard reads the
 * octave from that view and plays through studio.preview, leaving the song unchanged.
 */
import type { PointerEvent } from 'react';
import { isWholeWithin } from '../../../../shared/check.ts';
import { holdPointer } from '../../../kit/hold-pointer.ts';
import { Button, Choice, NumberField, Slider } from '../../../kit/index.ts';
import { isBlackKey, pitchClassOf } from '../../model/instruments.ts';
import bars from '../song-studio.module.css';
import { useStudio, useView } from '../use-studio.ts';
import css from './screen-keyboard.module.css';

export function NoteOptions() {
  const { view, engine } = useStudio();
  // The octave field is checked before it is stored: 4.5 or 9 is ignored and the view keeps its
  // old octave.
  const [noteLength, velocity, octave] = [useView('noteLength'), useView('velocity'), useView('octave')];
  return (
    <div className={bars.bar}>
      <Choice
        label="New note length"
        of={[0.125, 0.25, 0.5, 1, 2, 4].map((beats) => [beats, `${beats} beats`] as const)}
        value={noteLength}
        onValue={(beats) => view.change({ noteLength: beats })}
      />
      <Slider
        label="Velocity"
        aria-label="Note velocity"
        {...{ min: 0.01, max: 1, step: 0.01, value: velocity, reading: velocity.toFixed(2) }}
        onChange={({ target }) => view.change({ velocity: target.valueAsNumber })}
      />
      <NumberField
        loose
        label="Keyboard octave"
        {...{ min: 0, max: 8, value: octave }}
        onValue={(wanted) => isWholeWithin(0, 8)(wanted) && view.change({ octave: wanted })}
      />
      <Button onClick={() => engine.panicMidi()}>All notes off</Button>
    </div>
  );
}

/** Two octaves to try a sound with. What is played here isn't recorded. */
export function ScreenKeyboard() {
  const studio = useStudio();
  // The lowest key is octave * 12, so octave 4 shows 48 to 71. The highest octave, 8, ends at 119
  // and stays within the MIDI range of 127.
  const octave = useView('octave');
  const hold = (press: PointerEvent<HTMLElement>, pitch: number) => {
    // Only the main button plays; a right click passes without a sound.
    if (press.button !== 0) return;
    // Asks for far longer than the 0.25 of a key press, so that letting go is what normally ends
    // the note. A mouse click afterwards has a detail of 1 or more, so the click handler doesn't
    // play it a second time.
    const sounding = studio.preview(pitch, 60);
    // The voice arrives by promise, so a release before it is ready still stops it as soon as it
    // comes.
    const end = () => void sounding.then((voice) => voice.stop());
    holdPointer(press.currentTarget, press, { move: () => {}, giveBack: () => {}, end });
  };
  return (
    <fieldset className={css.keyboard} aria-label="Instrument keyboard">
      {Array.from({ length: 24 }, (_, key) => octave * 12 + key).map((pitch) => (
        <button
          key={pitch}
          type="button"
          className={isBlackKey(pitch) ? css.black : css.white}
          aria-label={`Play MIDI note ${pitch}`}
          onPointerDown={(press) => hold(press, pitch)}
          // Pressed by a key, which nobody holds.
          onClick={({ detail }) => detail === 0 && void studio.preview(pitch, 0.25)}
        >
          {pitchClassOf(pitch)}
        </button>
      ))}
    </fieldset>
  );
}
