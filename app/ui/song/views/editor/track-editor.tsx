import { channelOf } from '../../../mixer/model/mixer-state.ts';
import { useSelected } from '../../../shell/views/use-shell.ts';
import css from '../song-studio.module.css';
import { useOfStudio, useView } from '../use-studio.ts';
import { ClipToolbar } from './clip-toolbar.tsx';
import { DrumSequencer } from './drum-sequencer.tsx';
import { InstrumentControls, InstrumentVoice } from './instrument-controls.tsx';
import { PianoRoll } from './piano-roll.tsx';
import { QuantizePanel } from './quantize-panel.tsx';
import { NoteOptions, ScreenKeyboard } from './screen-keyboard.tsx';

export function TrackEditor() {
  const id = useView('track') ?? '';
  const track = useOfStudio(({ engine }) => engine.song.tracks[id]);
  const clip = useOfStudio(({ selectedClip }) => selectedClip);
  const name = useSelected(({ mixer }) => channelOf(mixer, id)?.name);
  if (!track) return null;
  const hasNotes = track.kind !== 'audio';
  const NoteEditor = track.kind === 'sequencer' ? DrumSequencer : PianoRoll;
  return (
    <section className={css.card} aria-label="Song track editor" data-part="track-editor">
      <header className={css.bar}>
        <h3 className={css.title}>{name}</h3>
        {hasNotes && <InstrumentControls id={id} track={track} />}
      </header>
      {hasNotes && !track.plugin && <InstrumentVoice id={id} track={track} />}
      {clip && <ClipToolbar clip={clip} />}
      {clip && <QuantizePanel clip={clip} />}
      {clip && !clip.asset && <NoteEditor clip={clip} />}
      {hasNotes && <NoteOptions />}
      {hasNotes && <ScreenKeyboard />}
    </section>
  );
}
