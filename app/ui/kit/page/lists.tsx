/*
 * Draws the panels for lists, tiles, tables, tabs and drawers, filled with fixed samples. Most
 * states are set by props on a single row or tile. Hover and focus cannot be given that way, so
 * those samples stand in an element with `data-show`, which the selectors rewritten by
 * `showStates` look for. Only the tabs and the level slider keep state here.
 */
import { Pencil, Trash2, X } from 'lucide-react';
import { useState } from 'react';
import {
  Button,
  CheckBox,
  Choice,
  Disclosure,
  Grid,
  Group,
  Icon,
  List,
  ListRow,
  LongList,
  Panel,
  Row,
  Slider,
  Switch,
  Table,
  Tabs,
  TextField,
  Thumbnail,
  Tile,
} from '../index.ts';
import css from './page.module.css';

/**
 * One element serves many rows: React elements are mere descriptions, so wherever it is placed,
 * buttons of its own are mounted.
 */
const actions = (
  <>
    <Button tone="quiet" icon aria-label="Edit">
      <Icon of={Pencil} />
    </Button>
    <Button tone="quiet" icon aria-label="Delete">
      <Icon of={Trash2} />
    </Button>
  </>
);

/**
 * Made once, when the module loads, so redrawing does not build 4000 strings again. They run from
 * "Row 1" to "Row 4000", and as no two are alike, the text can serve as the key of its row.
 */
const thousands = Array.from({ length: 4000 }, (_, index) => `Row ${index + 1} of a long list`);

export function Rows() {
  // The hover and focus samples need lists of their own, because `data-show` reaches whatever
  // matches inside its element. For hover, `showStates` also matches an `li` directly below it;
  // for focus it matches only controls, directly inside or one level deeper.
  return (
    <Panel
      title="Rows"
      tools={
        <Button tone="quiet" icon aria-label="Hide">
          <Icon of={X} />
        </Button>
      }
    >
      <List aria-label="Rows">
        <ListRow code="A1" title="At rest" detail="Announcement" actions={actions} />
        <ListRow code="S2" title="On air" detail="Verse 1" onAir="live" actions={actions} />
        <ListRow code="S3" title="Next" detail="Verse 2" onAir="ready" actions={actions} />
        <ListRow code="S8" title="On air and next" detail="Verse 3" onAir="both" actions={actions} />
        <ListRow
          code="B4"
          title="Selected"
          detail="With the colour of its type"
          selected
          color="#a78bfa"
          actions={actions}
        />
        <ListRow code="S5" title="Selected and on air" detail="Verse 1" selected onAir="live" actions={actions} />
        <ListRow code="M6" title="Disabled" detail="Missing file" disabled />
        <ListRow
          wholeTitle
          code="S9"
          title="Its title keeps the whole line"
          detail="Verse 4"
          onAir="both"
          actions={actions}
        />
        <ListRow
          title="With a switch"
          detail="And a number"
          check={<Switch aria-label="Show" defaultChecked />}
          reading="80%"
        />
      </List>
      <List aria-label="Under the pointer" data-show="hover">
        <ListRow code="M7" title="Under the pointer, its title too long" detail="Media" actions={actions} />
      </List>
      <List aria-label="In focus" data-show="focus">
        <ListRow title="In focus, without a code" />
      </List>
      <LongList aria-label="Thousands" items={thousands}>
        {(name) => <ListRow key={name} oneLine title={name} check={<CheckBox aria-label={`Select ${name}`} />} />}
      </LongList>
    </Panel>
  );
}

/**
 * A picture that needs no file: a glow in the given hue near the top left, fading to a dark one 30
 * degrees further. `sky(260)` runs from hue 260 to hue 290.
 */
const sky = (hue: number) => (
  <span style={{ background: `radial-gradient(at 20% 10%, hsl(${hue} 60% 45%), hsl(${hue + 30} 50% 8%) 80%)` }} />
);

export function Tiles() {
  // The wrappers around "Hover" and "Focus" hold one tile each, so the held state does not spread
  // to the rest of the grid. `showStates` finds a button directly in such a wrapper or one element
  // deeper, and no further down.
  return (
    <Panel
      title="Tiles"
      tools={<Choice aria-label="Collection" of={['Worship / 24']} value="Worship / 24" onValue={() => {}} />}
    >
      <Grid least={90} gap={8}>
        <Tile title="At rest" picture={sky(260)} />
        <Tile title="Thumbnail" picture={<Thumbnail src="/favicon.svg" isVideo={false} />} />
        <Tile title="Chosen" picture={sky(220)} chosen />
        <div data-show="hover" className={css.cell}>
          <Tile title="Hover" picture={sky(160)} />
        </div>
        <div data-show="focus" className={css.cell}>
          <Tile title="Focus" picture={sky(20)} />
        </div>
        <Tile title="Disabled" picture={sky(90)} disabled />
      </Grid>
      <Grid least={110} gap={8}>
        <Tile title="Projector" detail="1920 × 1080" chosen />
        <Tile title="Stream" detail="Open output" />
      </Grid>
    </Panel>
  );
}

export function Tables() {
  // What is left of an entry after `name` goes onto its `tr` as attributes, so "Chosen" gets
  // `data-selected` and "On air" gets `aria-current`, while "At rest" gets nothing. The name is
  // the row's key and also part of the field's label, as in "Chosen level", so it has to be
  // unique.
  return (
    <Panel title="Tables">
      <Table columns={['Name', 'State', 'Level']}>
        {[{ name: 'At rest' }, { name: 'Chosen', 'data-selected': true }, { name: 'On air', 'aria-current': true }].map(
          ({ name, ...state }) => (
            <tr key={name} {...state}>
              <th scope="row">
                {name}
                <small>With a line below</small>
              </th>
              <td>Ready</td>
              <td>
                <TextField aria-label={`${name} level`} defaultValue="80" style={{ width: 56 }} />
              </td>
            </tr>
          ),
        )}
      </Table>
    </Panel>
  );
}

export function Drawers() {
  // Holds the `id` of a tab, not its label: `live` is the tab that reads "Chosen".
  const [tab, setTab] = useState('live');
  // In decibels, between the slider's -60 and 12. The handler reads `valueAsNumber` because
  // `value` of an input is text, and the state has to stay a number. The same state feeds
  // `reading`, which starts as "-6 dB".
  const [level, setLevel] = useState(-6);
  return (
    <Panel title="Tabs and drawers">
      <Tabs
        aria-label="Places"
        value={tab}
        onValue={setTab}
        tabs={[
          { id: 'live', label: 'Chosen' },
          { id: 'library', label: 'At rest' },
          { id: 'screens', label: 'Disabled', disabled: true },
        ]}
      />
      <Disclosure title="Open" state="Stage, 4 lines" open>
        <Slider
          label="Level"
          reading={`${level} dB`}
          min={-60}
          max={12}
          value={level}
          onChange={({ target }) => setLevel(target.valueAsNumber)}
        />
      </Disclosure>
      <Disclosure title="Closed" state="Off" />
      <Row>
        <Disclosure title="Opens over what stands below" state="Off" floats>
          <CheckBox label="Loop" />
        </Disclosure>
      </Row>
      <Group title="A group of fields">
        <CheckBox label="Loop" />
      </Group>
    </Panel>
  );
}
