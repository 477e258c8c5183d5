/*
 * Edits the song draft held in the library state. The title and detail fields write each change
 * back through `patchSongDraft`, and saving runs on the draft in the state, so the panel keeps no
 * copy that could differ from it. The sections and the preview below are drawn from the same
 * draft, with one section focused. A marker button changes that state too, and the preview
 * follows.
 */
import { ChevronRight } from 'lucide-react';
import { onFirstPress } from '../../kit/first-press.ts';
import { Button, Icon, Row, TextField } from '../../kit/index.ts';
import { PublishScopeControl } from '../../project/views/publish-scope-control.tsx';
import { singerRoleLabel, singerRoles } from '../../queue/model/singer-role.ts';
import { parseSongLines } from '../../queue/model/song-lines.ts';
import { SingerRoleIcon } from '../../queue/views/singer-role-icon.tsx';
import { useRun, useSelected, useShell } from '../../shell/views/use-shell.ts';
import { WindowPanel } from '../../shell/views/window-panel.tsx';
import { focusedSection, type SongSection } from '../model/song-draft.ts';
import { filledLines } from '../model/text.ts';
import { addSingerRoleMarker, patchSongDraft, saveSongDraft, startNewSong } from '../operations/song-builder.ts';
import css from './library.module.css';
import { SongLines } from './song-lines.tsx';
import { SongSections } from './song-sections.tsx';

/**
 * The save button goes through `onFirstPress`, so that a double-click does not save twice.
 */
export function SongBuilder() {
  const shell = useShell();
  const draft = useSelected(({ library }) => library.songDraft);
  // True once the library holds the id of a song being edited. It turns "Save Song" into "Save
  // Edits" and brings out "New Song", the way back to an empty builder.
  const editing = useSelected(({ library }) => Boolean(library.editingSongId));
  // Worked out from the draft and the active id on each render, then passed to both the section
  // list and the preview, so the two agree on which section is focused. The selector inside the
  // arguments is still a hook and has to run on every render.
  const focused = focusedSection(
    draft,
    useSelected(({ library }) => library.activeSongSectionId),
  );
  return (
    <WindowPanel
      id="library-songs"
      label="Song Builder"
      aria-label="Song Builder"
      overline="Songs"
      title="Verse + Chorus Builder"
      style={{ flex: '4 1 300px' }}
    >
      <PublishScopeControl label="Save song" />
      <Row>
        <TextField
          grow
          aria-label="Song title"
          placeholder="Song title"
          value={draft.title}
          onChange={({ target }) => shell.run(patchSongDraft, { title: target.value })}
        />
        <Button tone="primary" onClick={onFirstPress(useRun(saveSongDraft, shell.account))}>
          {editing ? 'Save Edits' : 'Save Song'}
        </Button>
      </Row>
      <Row>
        <TextField
          grow
          aria-label="Song detail"
          placeholder="Key, author, CCLI, or arrangement"
          value={draft.detail}
          onChange={({ target }) => shell.run(patchSongDraft, { detail: target.value })}
        />
        {editing && <Button onClick={() => shell.run(startNewSong)}>New Song</Button>}
      </Row>
      {/* Another song begins at its top. */}
      <SongSections key={draft.sections[0]?.id} draft={draft} focusedId={focused.id} />
      <FocusPreview section={focused} />
    </WindowPanel>
  );
}

/** The focused section as the singers will read it, and the markers that can be added to it. */
function FocusPreview({ section }: { readonly section: SongSection }) {
  // Only the role goes to `addSingerRoleMarker`, not the section shown here, so the operation
  // itself has to find where the marker belongs. Pressing a mouse button would normally move the
  // focus to the marker button; preventing that default leaves the caret in the lyrics, while the
  // click still fires. The line count and the sung text both come from `section.content`, so they
  // change together as the lyrics are typed.
  const shell = useShell();
  return (
    <section className={css.card} aria-label="Focused section">
      <Row gap={0} wrap>
        <h3 className={css.sectionTitle}>
          {section.label} <span className={css.muted}>{filledLines(section.content).length} lines</span>
        </h3>
        {singerRoles.map((role) => (
          <Button
            key={role}
            tone="quiet"
            aria-label={singerRoleLabel(role)}
            title="Marks who sings the lines that you type next"
            // The lyrics keep the keyboard.
            onMouseDown={(press) => press.preventDefault()}
            onClick={() => shell.run(addSingerRoleMarker, role)}
          >
            <SingerRoleIcon role={role} />
            {singerRoleLabel(role)}
          </Button>
        ))}
      </Row>
      <details>
        <summary className={css.fold}>
          <Icon of={ChevronRight} />
          As it is sung
        </summary>
        <div className={css.sung}>
          <SongLines lines={parseSongLines(section.content)} emptyText="Click a section and start typing." />
        </div>
      </details>
    </section>
  );
}
