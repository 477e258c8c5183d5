/*
 * Draws two panels: signs that only tell something, and popups that open from a row of buttons.
 * The signs hold no state. Among the popups there are three ways to open: some are given only
 * their button or label and no state from here, some follow a flag or a position kept in `Popups`,
 * and some are started by a function called from a click. The actions themselves do nothing, so
 * any of them can be tried without changing a song or a file.
 */
import { useState } from 'react';
import {
  askForNumber,
  Badge,
  Button,
  CheckBox,
  confirmStep,
  Dialog,
  EmptyState,
  LinkButton,
  Menu,
  MenuBar,
  MenuBarMenu,
  MenuItem,
  MenuLine,
  MenuNote,
  Notice,
  Panel,
  PointerMenu,
  Popover,
  Progress,
  QrCode,
  Row,
  SidePopover,
  Spinner,
  StatusLine,
  TextField,
  Tooltip,
  tellAbout,
  withDeleteConfirmation,
} from '../index.ts';

const ignore = () => {};

export function Signs() {
  // The three tones of `Notice` and of `StatusLine` stand below one another to be compared, the
  // one without a `tone` first. The buttons in the notice and in the empty state have no handler:
  // they show only where an action is placed.
  return (
    <Panel title="Signs">
      <Row wrap>
        <Badge>S02</Badge>
        <Badge tone="live">LIVE</Badge>
        <Badge tone="ready">READY</Badge>
        <Badge tone="warn">CHECK FEED</Badge>
        <Spinner>Connecting</Spinner>
      </Row>
      <Progress label="Copying pictures" value={0.62} />
      <Notice>A new version is ready.</Notice>
      <Notice tone="warn">The second projector is off.</Notice>
      <Notice tone="error" action={<Button>Try again</Button>}>
        The file could not be read.
      </Notice>
      <StatusLine>3 songs imported</StatusLine>
      <StatusLine tone="working">Importing 3 songs</StatusLine>
      <StatusLine tone="failure">The song is locked by another window.</StatusLine>
      <QrCode text="https://example.org" label="Scan to open an example" size={116} />
      <EmptyState title="No songs yet" action={<Button tone="primary">Add a song</Button>}>
        Write one or bring in a file.
      </EmptyState>
    </Panel>
  );
}

export function Popups() {
  // A flag for each popup that is steered from here. They are independent, so opening the dialog
  // does not close the modeless one or the side popover.
  const [open, setOpen] = useState(false);
  const [isAside, setAside] = useState(false);
  const [isBeside, setBeside] = useState(false);
  // Where the last click on "At the pointer" happened, in coordinates of the viewport; `undefined`
  // means that no menu is drawn. It is an object, so a click at 0, 0 still counts as a position,
  // which a bare number in the test `pointer &&` would not.
  const [pointer, setPointer] = useState<{ x: number; y: number }>();
  // Shared by Cancel, Rename and the dialog's own `onClose`: all three only close it, and the name
  // typed there goes nowhere.
  const close = () => setOpen(false);
  // `withDeleteConfirmation` is called while drawing and returns the click handler, whereas
  // `confirmStep`, `askForNumber` and `tellAbout` have to wait inside an arrow function, or they
  // would run with every draw. The latter two get the clicked button, taken from `currentTarget`
  // during the event, because React clears that field once the handler is done. The pointer's menu
  // is mounted only while there is a position; both dialogs stay in the tree and are told by
  // `open`.
  return (
    <Panel title="Popups">
      <Row wrap>
        <Menu label="Menu">
          <MenuNote title="Morning">A song</MenuNote>
          <MenuItem onClick={ignore} keys="Ctrl S">
            Save
          </MenuItem>
          <MenuItem onClick={ignore} disabled>
            Disabled
          </MenuItem>
          <MenuLine />
          <MenuItem onClick={ignore} danger>
            Delete
          </MenuItem>
        </Menu>
        <MenuBar aria-label="Menu bar">
          {['File', 'Edit'].map((label) => (
            <MenuBarMenu key={label} label={label}>
              <MenuItem onClick={ignore}>An entry</MenuItem>
            </MenuBarMenu>
          ))}
        </MenuBar>
        <Button onClick={({ clientX: x, clientY: y }) => setPointer({ x, y })}>At the pointer</Button>
        <Button onClick={() => setOpen(true)}>Dialog</Button>
        <Button onClick={withDeleteConfirmation(ignore, 'The song "Morning"')}>Delete</Button>
        <Button
          onClick={() =>
            confirmStep({ title: 'Share this song', text: 'Everybody will see it.', yes: 'Share', tone: 'primary' })
          }
        >
          Share
        </Button>
        <Button onClick={({ currentTarget }) => askForNumber(currentTarget, 'Size', '48', () => undefined)}>
          Number
        </Button>
        <Button onClick={({ currentTarget }) => tellAbout(currentTarget, 'Size', 'It stands at 48.')}>Sentence</Button>
        <LinkButton href="/manual">Link</LinkButton>
        <Button onClick={() => setAside(true)}>Modeless dialog</Button>
        <Popover button={<Button>Popover</Button>} title="A few settings">
          <CheckBox label="Loop" />
        </Popover>
        <SidePopover
          button={<Button>Side popover</Button>}
          title="Controls"
          hint="They stay until they are closed"
          closeLabel="Close controls"
          beside="section"
          open={isBeside}
          onOpenChange={setBeside}
        >
          <CheckBox label="Loop" />
        </SidePopover>
        <Tooltip text="Next cue" keys="→">
          <Button>Tooltip</Button>
        </Tooltip>
      </Row>
      {pointer && (
        <PointerMenu
          container={document.body}
          {...pointer}
          label="Morning"
          detail="A song"
          onClose={() => setPointer(undefined)}
        >
          <MenuItem onClick={ignore}>An entry</MenuItem>
        </PointerMenu>
      )}
      <Dialog open={isAside} onClose={() => setAside(false)} title="Cameras" closeLabel="Close" modeless>
        The service goes on around it.
      </Dialog>
      <Dialog
        open={open}
        onClose={close}
        title="Rename the song"
        actions={
          <>
            <Button onClick={close}>Cancel</Button>
            <Button tone="primary" onClick={close}>
              Rename
            </Button>
          </>
        }
      >
        <TextField label="Name" defaultValue="Morning" />
      </Dialog>
    </Panel>
  );
}
