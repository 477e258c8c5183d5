/*
 * Lays out the programmer: the light list, the faders for the selected lights and the scenes. The
 * current selection decides which attributes get a fader, and the same attribute list feeds the
 * recording options. Faders, color picker and options all write to the console's workspace, and
 * the parts read their state from there instead of passing it among themselves.
 */
import { Plus } from 'lucide-react';
import { useMemo } from 'react';
import { type FixtureAttribute, isManualChannelAttribute } from '../../../../shared/lighting/attributes.ts';
import type { PatchedLight } from '../../../../shared/lighting/fixtures.ts';
import { Button, CheckBox, ColorField, Disclosure, EmptyState, Grid, Group, Icon, Panel } from '../../../kit/index.ts';
import { hasRgb, heldLights, lightsOf, selectedAttributes, withColor } from '../../model/programmer.ts';
import { useOpenDialog } from '../dialogs/lighting-dialogs.tsx';
import { GroupMasters } from '../group-masters.tsx';
import { NamedStaticChoices } from '../named-static-choices.tsx';
import { ScenesPanel } from '../scenes/scenes-panel.tsx';
import { useConsole, useDesk, useSelectedLights, useWorkspace } from '../use-desk.ts';
import { EffectGroupsPanel } from './effect-groups-panel.tsx';
import { FixtureList } from './fixture-list.tsx';
import { ManualLights } from './manual-lights.tsx';
import css from './programmer.module.css';
import { ProgrammerFader } from './programmer-fader.tsx';
import { QuickAddDialog } from './quick-add-dialog.tsx';

export function ProgrammerSection() {
  return (
    <div className={css.programmer}>
      <FixtureList />
      <FadersPanel />
      <ScenesPanel />
    </div>
  );
}

function FadersPanel() {
  const desk = useConsole();
  const lights = useSelectedLights();
  // Worked out again only when the selection gives a new list, then shared by the fader bank, the
  // group masters and the recording options.
  const attributes = useMemo(() => selectedAttributes(lights), [lights]);
  // Counts the lights held in the programmer, whether or not they are selected, so the title can
  // report held lights while the bank is empty.
  const held = useDesk(({ workspace }) => heldLights(workspace.programmer));
  // The color picker needs at least one selected light with RGB. Clearing hands over an empty
  // programmer and leaves the selection out of the change.
  const tools = (
    <>
      {lights.some(hasRgb) && <ColorPicker />}
      <Button
        title="Faders that were moved hold their level until the next scene or cue takes them, or this lets go of them"
        onClick={() => desk.setWorkspace({ programmer: {} })}
      >
        Clear programmer
      </Button>
    </>
  );
  // The group masters start from the kind of channels selected: a single manual channel among the
  // attributes is enough to pass open as false.
  return (
    <Panel
      title={held > 0 ? `Programmer holds ${held} ${held === 1 ? 'light' : 'lights'}` : 'Programmer'}
      tools={tools}
    >
      <FaderBank lights={lights} attributes={attributes} />
      <ManualLights lights={lights} />
      <NamedStaticChoices />
      <GroupMasters open={!attributes.some(isManualChannelAttribute)} />
      <EffectGroupsPanel />
      <RecordingOptions attributes={attributes} />
    </Panel>
  );
}

/**
 * The check for an empty list is needed because every() is true for one, which would mark an empty
 * bank as manual. The button for adding channels stays available without a selection, so a show
 * with no lights can be started from here.
 */
function FaderBank({
  lights,
  attributes,
}: {
  readonly lights: readonly PatchedLight[];
  readonly attributes: readonly FixtureAttribute[];
}) {
  const openDialog = useOpenDialog();
  return (
    <div className={css.bank} data-manual={attributes.length > 0 && attributes.every(isManualChannelAttribute)}>
      {attributes.map((attribute) => (
        <ProgrammerFader key={attribute} attribute={attribute} selectedLights={lights} />
      ))}
      {lights.length === 0 && <EmptyState title="Select a light to control its faders." />}
      <button
        type="button"
        className={css.add}
        aria-label="Quick add channels"
        title="Add more channels or lights"
        onClick={() => openDialog((close) => <QuickAddDialog onClose={close} />)}
      >
        <Icon of={Plus} />
        Add channels
      </button>
    </div>
  );
}

function ColorPicker() {
  const desk = useConsole();
  // Selection and programmer are read at the moment of the pick, so the color goes to the lights
  // selected then and is merged into the latest programmer.
  const pick = (hex: string) => {
    const { selected, programmer } = desk.workspace;
    desk.setWorkspace({ programmer: withColor(programmer, lightsOf(desk.show, selected), hex) });
  };
  // Uses a default value, not a controlled one: the field starts white and does not follow the
  // color on stage.
  return (
    <ColorField
      label="Color"
      aria-label="Lighting RGB color"
      defaultValue="#ffffff"
      style={{ flexDirection: 'row', alignItems: 'center', gap: 6, width: 92 }}
      onChange={({ target }) => pick(target.value)}
    />
  );
}

/** What a palette takes of the programmer. A scene always takes the whole stage. */
function RecordingOptions({ attributes }: { readonly attributes: readonly FixtureAttribute[] }) {
  const desk = useConsole();
  // Boxes are drawn only for attributes of the selected lights, but the mask may hold others.
  // Those stay in it while no box shows them.
  const mask = useWorkspace('mask');
  // Adds or removes a single attribute and keeps the rest: unticking channel3 in a mask of
  // intensity and channel3 leaves intensity.
  const record = (attribute: FixtureAttribute, on: boolean) =>
    desk.setWorkspace({ mask: on ? [...mask, attribute] : mask.filter((one) => one !== attribute) });
  return (
    <Disclosure title="Recording options" state="For palettes">
      <Group title="Recorded attributes">
        <Grid least={160} gap={0}>
          <CheckBox
            label="Named static choices"
            checked={useWorkspace('includeDiscrete')}
            onChange={({ target }) => desk.setWorkspace({ includeDiscrete: target.checked })}
          />
          {attributes.map((attribute) => (
            <CheckBox
              key={attribute}
              label={attribute}
              checked={mask.includes(attribute)}
              onChange={({ target }) => record(attribute, target.checked)}
            />
          ))}
        </Grid>
      </Group>
    </Disclosure>
  );
}
