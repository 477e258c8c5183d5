import type { MouseEvent } from 'react';
import { onFirstPress } from '../../kit/first-press.ts';
import { Button, Choice, Row, TextArea, withDeleteConfirmation } from '../../kit/index.ts';
import { sectionLabels } from '../../queue/model/section-header.ts';
import { singerRoleLabel, singerRoles } from '../../queue/model/singer-role.ts';
import { appendLine } from '../../queue/model/song-lines.ts';
import { useContextMenu } from '../../shell/views/use-context-menu.ts';
import { useRun, useShell } from '../../shell/views/use-shell.ts';
import { NEW_SECTION, type SongDraft, type SongSection } from '../model/song-draft.ts';
import { markerLine } from '../model/song-text.ts';
import { filledLines } from '../model/text.ts';
import { changeLibrary } from '../operations/change-library.ts';
import { addSongSection, patchSongDraft, patchSongSection, removeSongSection } from '../operations/song-builder.ts';
import css from './library.module.css';

/** The song's sections in their order, and below them the one that is added next. */
export function SongSections({ draft, focusedId }: { readonly draft: SongDraft; readonly focusedId: string }) {
  const shell = useShell();
  const focus = useRun(changeLibrary, { activeSongSectionId: NEW_SECTION });
  return (
    <ol className={css.scrolling} aria-label="Song sections">
      {draft.sections.map((section) => (
        <Section key={section.id} section={section} focused={section.id === focusedId} />
      ))}
      <li className={css.section} aria-current={focusedId === NEW_SECTION || undefined}>
        <Row style={{ justifyContent: 'space-between' }}>
          <Choice
            aria-label="Song section label"
            of={sectionLabels}
            value={draft.sectionLabel}
            onFocus={focus}
            onValue={(sectionLabel) => shell.run(patchSongDraft, { sectionLabel })}
          />
          <Button onClick={onFirstPress(useRun(addSongSection))}>Add Section</Button>
        </Row>
        <TextArea
          aria-label="Song section lyrics"
          placeholder="Section lyrics. Add #Lead, #Crowd, or #Music on its own line to mark the next lyrics."
          value={draft.sectionText}
          onFocus={focus}
          onChange={({ target }) => shell.run(patchSongDraft, { sectionText: target.value })}
        />
      </li>
    </ol>
  );
}

function Section({ section, focused }: { readonly section: SongSection; readonly focused: boolean }) {
  const shell = useShell();
  const openContextMenu = useContextMenu();
  const { id, label, content } = section;
  const focus = useRun(changeLibrary, { activeSongSectionId: id });
  const remove = useRun(removeSongSection, id);

  const openSongSectionMenu = (event: MouseEvent) =>
    openContextMenu(
      event,
      label,
      [
        { label: 'Focus section', onSelect: focus },
        ...singerRoles.map((role) => ({
          label: `Add ${singerRoleLabel(role)} marker`,
          onSelect: () => shell.run(patchSongSection, id, { content: appendLine(content, markerLine(role)) }),
        })),
        { label: 'Delete section', danger: true, onSelect: remove },
      ],
      `${filledLines(content).length} lines`,
    );

  return (
    <li
      className={css.section}
      data-midi-scope={`song-section:${id}`}
      aria-current={focused || undefined}
      onContextMenu={openSongSectionMenu}
    >
      <Row style={{ justifyContent: 'space-between' }}>
        <Choice
          aria-label="Saved song section label"
          of={sectionLabels}
          value={label}
          onFocus={focus}
          onValue={(chosen) => shell.run(patchSongSection, id, { label: chosen })}
        />
        <Button tone="quiet" onClick={withDeleteConfirmation(remove, `Delete section: ${label}`)}>
          Delete
        </Button>
      </Row>
      <TextArea
        aria-label={`${label} lyrics`}
        placeholder="#Lead, #Crowd, or #Music can be placed on a line before lyrics"
        value={content}
        onFocus={focus}
        onChange={({ target }) => shell.run(patchSongSection, id, { content: target.value })}
      />
    </li>
  );
}
