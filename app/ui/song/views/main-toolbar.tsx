import type { RefObject } from 'react';
import { Button, FileButton, NameField, Row } from '../../kit/index.ts';
import { LONGEST_NAME } from '../model/arrangement.ts';
import { patchSong } from '../model/song-edits.ts';
import { PACKAGE_ENDING } from '../model/song-package.ts';
import { undoSongStep } from './song-shortcuts.ts';
import css from './song-studio.module.css';
import { useLocked, useOfStudio, useSong, useStudio, useView } from './use-studio.ts';

type MainToolbarProps = {
  /** "Import audio…", which a key presses too. */
  readonly chooser: RefObject<HTMLButtonElement | null>;
  readonly onFiles: (files: readonly File[]) => void;
};

export function MainToolbar({ chooser, onFiles }: MainToolbarProps) {
  const studio = useStudio();
  const { engine, files, view } = studio;
  const [name, locked, helpShown] = [useSong('name'), useLocked(), useView('helpShown')];
  const canUndo = useOfStudio(() => engine.history.canUndo);
  const canRedo = useOfStudio(() => engine.history.canRedo);
  return (
    <div className={css.bar}>
      <NameField
        label="Song name"
        value={name}
        maxLength={LONGEST_NAME}
        disabled={locked}
        style={{ width: 300 }}
        onValue={(typed) => studio.edit(patchSong({ name: typed }))}
      />
      <Row>
        <Button
          disabled={locked}
          title="Save song  Ctrl+Alt+S"
          onClick={() => studio.run(() => files.saveSongPackage())}
        >
          Save song…
        </Button>
        <FileButton
          accept={PACKAGE_ENDING}
          disabled={locked}
          onFile={(file) => studio.run(() => files.openSongPackage(file))}
        >
          Open song…
        </FileButton>
        <FileButton
          ref={chooser}
          disabled={locked}
          title="Import audio  Ctrl+I"
          accept="audio/*,.wav,.mp3,.flac,.m4a,.ogg"
          onFiles={onFiles}
        >
          Import audio…
        </FileButton>
      </Row>
      <Row>
        <Button
          disabled={locked || !canUndo}
          title="Undo  Ctrl+Z"
          onClick={({ currentTarget }) => undoSongStep(studio, currentTarget.ownerDocument)}
        >
          Undo
        </Button>
        <Button disabled={locked || !canRedo} title="Redo  Ctrl+Y" onClick={() => engine.step('redo')}>
          Redo
        </Button>
      </Row>
      <span className={css.end}>
        <Button tone="quiet" pressed={helpShown} onClick={() => view.change({ helpShown: !helpShown })}>
          Keyboard shortcuts
        </Button>
      </span>
    </div>
  );
}

export function ShortcutHelp() {
  return (
    <section className={css.card} aria-label="Keyboard shortcuts">
      <h3 className={css.title}>Recorder shortcuts</h3>
      <p>
        Space: play/pause (stop and save while recording) · Enter: stop/save recording · Home/End: beginning/end ·
        Left/Right: grid step · Shift+Left/Right: bar · +/−: zoom · R: record armed · L: loop · C: click · S: split clip
        at cursor · M: mute clip · Q: quantize MIDI starts · Ctrl+C/X/V: copy/cut/paste clip at cursor · Ctrl+D:
        duplicate · Alt-drag: duplicate at drop · Delete: delete with confirmation · Ctrl+Z: undo · Ctrl+Shift+Z /
        Ctrl+Y: redo · Ctrl+I: import audio · Ctrl+Alt+S: save song package · Escape: deselect/panic · F1 or ?: this
        help.
      </p>
      <p>
        Piano roll: D draw, S select, E erase · Ctrl-click: multi-select · Ctrl+A: select all notes · arrows:
        nudge/transpose · Shift+Up/Down: octave · Ctrl+D: duplicate notes · right edge: resize. Ctrl also accepts Cmd on
        Mac. Shortcuts pause while typing; native plugin windows keep their own keys. Project save stays in File.
      </p>
    </section>
  );
}
