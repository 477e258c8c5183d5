/*
 * Draws two panels of sample controls, one of buttons and one of fields, as tables of rows by
 * states. A row is a function that `States` calls once per column with the props of that state,
 * and the row's key becomes its heading. Disabled, pressed, busy and error arrive as props. Hover,
 * active and focus arrive as empty objects: their look comes from the cell's `data-show` and the
 * selectors that `showStates` rewrites. Values kept with `useState` are shared by the cells of a
 * row.
 */
import { Play, Trash2 } from 'lucide-react';
import { useState } from 'react';
import {
  ActionList,
  Button,
  type ButtonProps,
  CheckBox,
  Choice,
  ColorField,
  type Entries,
  FileButton,
  Icon,
  NameField,
  NumberField,
  Panel,
  Slider,
  Switch,
  TextArea,
  TextField,
} from '../index.ts';
import { States, states } from './states.tsx';

const ignore = () => {};

type Tone = ButtonProps['tone'];
/**
 * At most one of these is set in a column, and for rest, hover, active and focus none is.
 */
type State = Pick<ButtonProps, 'disabled' | 'pressed' | 'busy'>;

/**
 * The first call fixes words and tone; the function it returns is the row and runs for seven
 * columns, from rest to busy. `toggle('Save')` passes no tone.
 */
const toggle = (words: string, tone?: Tone) => (state: State) => (
  <Button {...state} tone={tone}>
    {words}
  </Button>
);

/** A filled button does something at once: it is never a toggle. */
const filled =
  (words: string, tone: Tone, size?: ButtonProps['size']) =>
  ({ pressed, ...state }: State) =>
    !pressed && (
      <Button {...state} tone={tone} size={size}>
        {words}
      </Button>
    );

export function Buttons() {
  return (
    <Panel title="Buttons">
      <States
        of={states.button}
        rows={{
          plain: toggle('Save'),
          quiet: toggle('Edit', 'quiet'),
          icon: (state) => (
            <Button {...state} tone="quiet" icon aria-label="Delete">
              <Icon of={Trash2} />
            </Button>
          ),
          air: toggle('Go live', 'air'),
          mute: toggle('Mute', 'mute'),
          // Takes `pressed` out of the props and leaves the cell in that column empty, as `filled`
          // does.
          file: ({ pressed, ...state }: State) =>
            !pressed && (
              <FileButton {...state} accept=".txt" onFile={ignore}>
                Import
              </FileButton>
            ),
          primary: filled('Sign in', 'primary'),
          warn: filled('Delete', 'warn'),
          large: (state) => (
            <Button {...state} size="large">
              <Icon of={Play} />
              PLAY
            </Button>
          ),
          take: filled('TAKE', 'take', 'large'),
        }}
      />
    </Panel>
  );
}

/**
 * The keys are the values that `onValue` hears, so `feed` starts as `clean` while the field reads
 * "Clean".
 */
const feeds: Entries<string> = { clean: 'Clean', stage: 'Stage' };

/**
 * Six columns draw from one `lines`, one `feed` and one `song`: a change in one cell shows in its
 * whole row, the disabled cell included.
 */
export function Fields() {
  const [lines, setLines] = useState(4);
  const [feed, setFeed] = useState('clean');
  const [song, setSong] = useState('Morning');
  return (
    <Panel title="Fields">
      <States
        of={states.field}
        rows={{
          text: (state) => <TextField {...state} aria-label="Name" placeholder="Name" />,
          name: (state) => <NameField {...state} aria-label="Song" value={song} onDone={setSong} />,
          // Typing 12 and Enter gives 8, the nearest number within 2 and 8.
          number: (state) => (
            <NumberField {...state} aria-label="Lines" min={2} max={8} value={lines} onValue={setLines} />
          ),
          select: (state) => <Choice {...state} aria-label="Feed" of={feeds} value={feed} onValue={setFeed} />,
          // `usb` is no key of `feeds`, which is the case `missing` has words for. The value is
          // fixed, so a choice made here changes `feed`, and with it the row `select`, but not
          // this row.
          missing: (state) => (
            <Choice {...state} aria-label="Device" of={feeds} value="usb" missing="Unplugged" onValue={setFeed} />
          ),
          actions: (state) => (
            <ActionList {...state} aria-label="Templates" prompt="Recall…" of={feeds} onValue={ignore} />
          ),
          colour: (state) => <ColorField {...state} aria-label="Colour" defaultValue="#5b8cff" />,
          area: (state) => <TextArea {...state} aria-label="Lyrics" rows={2} defaultValue="Morning" />,
          // The value is fixed at 60 and changes are ignored, unlike the fields with a
          // `defaultValue`, which start from it and are not set from here again.
          slider: (state) => <Slider {...state} aria-label="Level" value={60} onChange={ignore} />,
          'check off': (state) => <CheckBox {...state} label="Loop" />,
          'check on': (state) => <CheckBox {...state} label="Loop" defaultChecked />,
          'switch off': (state) => <Switch {...state} label="Lyrics" />,
          'switch on': (state) => <Switch {...state} label="Lyrics" defaultChecked />,
        }}
      />
    </Panel>
  );
}
