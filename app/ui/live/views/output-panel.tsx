import { NumberField, Panel, Row } from '../../kit/index.ts';
import { PreviewProgramToolbar } from '../../program/views/toolbar.tsx';
import { selectedCue } from '../../queue/model/playlists.ts';
import { songPageLabel } from '../../queue/model/song-lines.ts';
import { setLinesPerScroll } from '../../queue/operations/lyrics.ts';
import { useSelected, useShell } from '../../shell/use-shell.ts';
import css from './live-workspace.module.css';
import { Lyrics } from './lyrics.tsx';
import { OutputRouting } from './output-routing.tsx';

export function OutputPanel() {
  const docked = useSelected(({ workspace }) => workspace.monitorDockPinned);
  return (
    <Panel aria-label="Output preview" title="Preview + Program" tools={<ScrollSettings />}>
      <div className={css.output}>
        {!docked && <PreviewProgramToolbar />}
        <Lyrics />
        <OutputRouting />
      </div>
    </Panel>
  );
}

function ScrollSettings() {
  const shell = useShell();
  const lines = useSelected(({ queue }) => queue.linesPerScroll);
  const preview = useSelected(({ queue }) => {
    const cue = selectedCue(queue);
    return cue.type === 'song' && songPageLabel(cue, queue.selectedSongLineOffset, queue.linesPerScroll);
  });
  const program = useSelected(
    ({ queue, program: { liveCue, liveSongLineOffset } }) =>
      liveCue.type === 'song' && songPageLabel(liveCue, liveSongLineOffset, queue.linesPerScroll),
  );
  if (!preview && !program) return null;
  return (
    <fieldset className={css.scroll} aria-label="Song lyric scroll settings">
      {preview && <span>Preview {preview}</span>}
      {program && <span>Live {program}</span>}
      <Row>
        Lines per scroll
        <NumberField
          aria-label="Lines per scroll"
          min={2}
          max={8}
          value={lines}
          onValue={(next) => shell.run(setLinesPerScroll, next)}
        />
      </Row>
    </fieldset>
  );
}
