import { giveKeysBack } from '../../kit/give-keys-back.ts';
import { NumberField, Row } from '../../kit/index.ts';
import { selectedCue } from '../../queue/model/playlists.ts';
import { songPageLabel } from '../../queue/model/song-lines.ts';
import { setLinesPerScroll } from '../../queue/operations/lyrics.ts';
import { Slot } from '../../shell/views/slot.tsx';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import { WindowPanel } from '../../shell/views/window-panel.tsx';
import { BackgroundDock } from './background/background-dock.tsx';
import { CueWords } from './cue-words.tsx';
import css from './output-panel.module.css';
import { OutputRouting } from './output-routing.tsx';
import { PreviewProgramToolbar } from './toolbar.tsx';

/** The state of the sound is cut short sooner than the panel's name. */
const ROOM_BESIDE_TITLE = 'calc(100% - 210px)';

/** Stands in Live, and with its monitors and lyric settings alone in Library. */
export function OutputPanel({ inLibrary = false }: { readonly inLibrary?: boolean }) {
  const docked = useSelected(({ workspace }) => workspace.monitorDockPinned);
  const layered = useSelected(({ program }) => program.liveTabMode === 'layer');
  return (
    <WindowPanel
      ref={inLibrary ? giveKeysBack : undefined}
      id="live-preview"
      label="Preview"
      aria-label="Output preview"
      overline="Live"
      title="Preview + Program"
      tools={
        <Row style={{ maxWidth: ROOM_BESIDE_TITLE }}>
          <Slot name="live-stereo-capture" />
        </Row>
      }
    >
      {!docked && <PreviewProgramToolbar />}
      {inLibrary && <ScrollSettings />}
      {!inLibrary && (
        <>
          <div className={css.desk}>
            <div className={css.halves}>
              {!layered && (
                <CueWords>
                  <ScrollSettings />
                </CueWords>
              )}
              <BackgroundDock />
            </div>
          </div>
          <OutputRouting />
        </>
      )}
    </WindowPanel>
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
    ({ program: { liveCue, liveSongLineOffset, liveLinesPerScroll } }) =>
      liveCue.type === 'song' && songPageLabel(liveCue, liveSongLineOffset, liveLinesPerScroll),
  );
  if (!preview && !program) return null;
  return (
    <fieldset className={css.scroll} aria-label="Song lyric scroll settings">
      <NumberField
        label="Lines per scroll"
        title="For the next TAKE. Program’s page keeps its length until it is turned"
        loose
        min={2}
        max={8}
        value={lines}
        onValue={(next) => shell.run(setLinesPerScroll, next)}
      />
      <Row gap={16}>
        {preview && <span>Preview {preview}</span>}
        {program && <span>Live {program}</span>}
      </Row>
    </fieldset>
  );
}
