export { Button, type ButtonProps, LinkButton } from './button.tsx';
export { ActionList, Choice, type Entries } from './choice.tsx';
export {
  confirmDeletion,
  confirmStep,
  runAfterDeleteConfirmation,
  withDeleteConfirmation,
} from './confirm-deletion.ts';
export { Dialog } from './dialog.tsx';
export { Disclosure } from './disclosure.tsx';
export { EqCurve } from './eq-curve.tsx';
export { Fader } from './fader.tsx';
export { CheckBox, ColorField, Slider, Switch, TextArea, TextField } from './field.tsx';
export { FileButton } from './file-button.tsx';
export { Icon } from './icon.tsx';
export { ParameterKnob } from './knob.tsx';
export { Column, Grid, Group, Panel, Row } from './layout.tsx';
export { List, ListRow } from './list-row.tsx';
export { LongList } from './long-list.tsx';
export { Menu, MenuItem, MenuLine, MenuNote, PointerMenu } from './menu.tsx';
export { MenuBar, MenuBarMenu } from './menu-bar.tsx';
export { Meter, MeterReading, type MeterSource } from './meter.tsx';
export { NameField } from './name-field.tsx';
export { NumberField } from './number-field.tsx';
export { Plot } from './plot.tsx';
export { Popover } from './popover.tsx';
export { QrCode } from './qr-code.tsx';
export { askForNumber, popupPlaceOf, tellAbout } from './question.ts';
export { Shown } from './shown.tsx';
export { SidePopover } from './side-popover.tsx';
export { Badge, EmptyState, Notice, Progress, Spinner } from './signs.tsx';
export { StatusLine, type Word } from './status-line.tsx';
export { Table } from './table.tsx';
export { Tabs } from './tabs.tsx';
export { Thumbnail } from './thumbnail.tsx';
export { Tile } from './tile.tsx';
export { Playhead, TimeMark } from './time-ruler.tsx';
export { Tooltip } from './tooltip.tsx';
