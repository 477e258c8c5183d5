/*
 * Opens, renames, adds and deletes playlists. Besides the queue's state it relies on a remembered
 * name, which follows the focus between the name field and the New button so that adding can be
 * told the name from before the typing.
 */
import { useRef } from 'react';
import { onFirstPress } from '../../../kit/first-press.ts';
import { Button, Choice, Column, Disclosure, NameField, Row, withDeleteConfirmation } from '../../../kit/index.ts';
import { activePlaylist } from '../../../queue/model/playlists.ts';
import { addPlaylist, deletePlaylist, openPlaylist, renamePlaylist } from '../../../queue/operations/playlists.ts';
import { useRun, useSelected, useShell } from '../../../shell/views/use-shell.ts';

/** Which playlist is in front is settled before a service: it needs no place during one. */
export function PlaylistDrawer() {
  const shell = useShell();
  const playlists = useSelected(({ queue }) => queue.playlists);
  const active = useSelected(({ queue }) => activePlaylist(queue));
  const remove = useRun(deletePlaylist);
  /** Who types a name and presses "New" wants a new playlist of that name. */
  const nameBefore = useRef<string>(undefined);
  const newButton = useRef<HTMLButtonElement>(null);
  return (
    <Disclosure title="Playlists" state={playlists.length}>
      <Column gap={8}>
        <Choice
          aria-label="Active playlist"
          of={playlists.map(({ id, name }) => [id, name] as const)}
          value={active?.id ?? ''}
          onValue={(id) => shell.run(openPlaylist, id)}
        />
        <NameField
          key={active?.id}
          aria-label="Playlist name"
          value={active?.name ?? ''}
          onValue={(name) => shell.run(renamePlaylist, name)}
          onFocus={() => {
            // With the field entered at 'Sunday', typing 'Evening' and pressing New hands 'Sunday'
            // to `addPlaylist`.
            nameBefore.current = active?.name;
          }}
          onKeyDown={({ key }) => {
            if (key === 'Enter') nameBefore.current = active?.name;
          }}
          onBlur={({ relatedTarget }) => {
            // `relatedTarget` is the element that gets the focus. Going anywhere but New ends the
            // attempt, and a later press of New then passes undefined.
            if (relatedTarget !== newButton.current) nameBefore.current = undefined;
          }}
        />
        <Row>
          <Button
            ref={newButton}
            onClick={onFirstPress(() => {
              shell.run(addPlaylist, nameBefore.current);
              // Used once: a second press without a return to the field passes no earlier name.
              nameBefore.current = undefined;
            })}
            onBlur={() => {
              // Leaving the button without a press drops the name as well, or a much later press
              // would still carry it.
              nameBefore.current = undefined;
            }}
          >
            New
          </Button>
          <Button onClick={withDeleteConfirmation(remove, `Delete playlist: ${active?.name}`)}>Delete</Button>
        </Row>
      </Column>
    </Disclosure>
  );
}
