/*
 * A dialog that adds new lights, custom or from a template, or appends channels to an existing
 * manual light. One form object holds the fields of both modes; picking a mode, light or template
 * fills in the address and other fields that depend on it. On submit the whole change is planned
 * first and then committed to the show in one step. After that the selection moves to the affected
 * lights and the dialog closes, while a failure shows its message in the form.
 */
import { useState } from 'react';
import { type PatchedLight, patchedLights, showGroups } from '../../../../shared/lighting/fixtures.ts';
import { hasNamedChoices } from '../../../../shared/lighting/profiles.ts';
import { type LightingShow, SLOTS, UNIVERSES } from '../../../../shared/lighting/show.ts';
import { refuseUnless } from '../../../../shared/refusal.ts';
import { Choice, Notice, NumberField, Row, TextField } from '../../../kit/index.ts';
import { useSignal } from '../../../shell/views/use-signal.ts';
import { useStatus } from '../../../shell/views/use-status.ts';
import { newLightId } from '../../engine/light-id.ts';
import { findFreeAddressRange, LONGEST_BASE_NAME } from '../../model/batch-patch.ts';
import {
  addManualLight,
  findFreeManualAddress,
  isManualProfile,
  MOST_LIGHTS,
  MOST_MANUAL_CHANNELS,
} from '../../model/manual-lights.ts';
import { planQuickAddBatch } from '../../model/quick-add.ts';
import { LONGEST_NAME } from '../../model/show-edits.ts';
import { FormDialog } from '../dialogs/form-dialog.tsx';
import css from '../lighting.module.css';
import { SimulationOnlyNotice } from '../named-static-choices.tsx';
import { useConsole, useShow } from '../use-desk.ts';
import { useQuickAddTemplates } from './use-quick-add-templates.ts';

/**
 * Fields of the mode that is not active keep their values, so switching back and forth loses no
 * input.
 */
type Form = {
  readonly mode: 'new' | 'extend';
  /** Empty: custom channels. */
  readonly templateId: string;
  /**
   * The light to extend. Empty if no light could be extended when the dialog opened.
   */
  readonly fixtureId: string;
  /**
   * Channels per light in new mode, but only the added channels in extend mode.
   */
  readonly count: number;
  /**
   * Counts in new mode only; extending concerns a single light.
   */
  readonly lightCount: number;
  readonly name: string;
  readonly universe: number;
  /**
   * Where the first new light starts, or the existing first address of the light being extended.
   */
  readonly address: number;
  /** Empty: the new group. */
  readonly group: string;
  /**
   * Used only while the group is empty.
   */
  readonly newGroup: string;
};

const USUAL_CHANNELS = 4;

/**
 * Unnamed groups are left out because the empty string already stands for the new group in this
 * form.
 */
const namedGroups = (show: LightingShow) => showGroups(show).filter(Boolean);

/**
 * A manual light that has reached the channel limit cannot grow, so it is not offered.
 */
const extendableLights = (show: LightingShow) =>
  patchedLights(show).filter(({ profile }) => isManualProfile(profile) && profile.footprint < MOST_MANUAL_CHANNELS);

/** What the form takes over from a light that is to be extended. */
const placeOf = (show: LightingShow, { fixture: { id, address, universe, group } }: PatchedLight) => ({
  fixtureId: id,
  address,
  universe,
  group: group || (namedGroups(show)[0] ?? ''),
});

/**
 * Prefers extending: new mode is the start only if no light can take more channels.
 */
function firstForm(show: LightingShow, selected: readonly string[]): Form {
  const lights = extendableLights(show);
  // A selection counts only if it is exactly one extendable light. Otherwise the last extendable
  // light in the patch is taken, or undefined if there is none.
  const light = lights.find(({ fixture }) => selected.length === 1 && selected[0] === fixture.id) ?? lights.at(-1);
  // The suggested name counts on from the number of lights, so a show with five lights suggests
  // Light 6.
  const common = { templateId: '', lightCount: 1, name: `Light ${show.fixtures.length + 1}`, newGroup: 'Stage' };
  if (light) {
    // Offers the usual four channels or whatever room is left: a light two short of the limit gets
    // 2. The result is at least 1, since full lights were filtered out before.
    const count = Math.min(USUAL_CHANNELS, MOST_MANUAL_CHANNELS - light.profile.footprint);
    return { ...common, mode: 'extend', count, ...placeOf(show, light) };
  }
  const form = {
    ...common,
    mode: 'new',
    fixtureId: '',
    count: USUAL_CHANNELS,
    universe: 1,
    group: namedGroups(show)[0] ?? '',
  } as const;
  // The search throws when it finds no free range. The dialog should still open then, so it starts
  // at address 1 and the user can pick another universe or count.
  try {
    return { ...form, address: findFreeManualAddress(show, USUAL_CHANNELS, 1) };
  } catch {
    return { ...form, address: 1 };
  }
}

/** Manual lights or those of a template in one go, or more channels for a manual one. */
export function QuickAddDialog({ onClose }: { readonly onClose: () => void }) {
  const desk = useConsole();
  const show = useShow();
  // Passed as a function so the first form is built on mount only. Later changes to the show or
  // selection do not overwrite what was typed.
  const [form, setForm] = useState(() => firstForm(show, desk.workspace.selected));
  const status = useStatus();
  const { mode, count, lightCount, address, universe } = form;
  const isNew = mode === 'new';
  const { templates, errors } = useQuickAddTemplates();
  // Gives undefined for custom channels, for an unknown id and for a template that has no preset.
  const presetOf = (templateId: string) => templates.find(({ id }) => id === templateId)?.preset;
  const preset = presetOf(form.templateId);
  const lights = extendableLights(show);
  const light = lights.find(({ fixture }) => fixture.id === form.fixtureId);
  // Channels already in use by the chosen light. Zero for new lights, so the limit and the address
  // range below can use it in both modes.
  const footprint = isNew ? 0 : (light?.profile.footprint ?? 0);

  // Merges into the latest state, which lets two calls in a row add up instead of the second
  // undoing the first.
  const type = (fields: Partial<Form>) => setForm((before) => ({ ...before, ...fields }));
  // Like type, but also clears the message, since an error about the old values no longer applies.
  const change = (fields: Partial<Form>) => {
    type(fields);
    status.say('');
  };
  const attempt = (work: () => void) => status.attempt(work, 'Could not add light');
  // Takes over address, universe and group from the chosen light. An id that is not among the
  // extendable lights changes nothing.
  const extend = (id: string) => {
    const chosen = lights.find(({ fixture }) => fixture.id === id);
    if (chosen) change({ mode: 'extend', ...placeOf(show, chosen) });
  };
  // The mode changes first and the address search follows. In the other order, change would wipe
  // the message of a failed search. If the search fails, the old address stays.
  const beginNew = () => {
    change({ mode: 'new' });
    attempt(() => type({ address: findFreeManualAddress(show, count, universe) }));
  };
  const chooseTemplate = (templateId: string) => {
    const chosen = presetOf(templateId);
    // Kept in a local constant because the state from this render still has the old count, and the
    // address search below needs the new one.
    const count = chosen?.profile.footprint ?? USUAL_CHANNELS;
    // A template switches the form to new mode and suggests its own name. Going back to custom
    // channels touches neither mode nor name.
    change({ templateId, count, ...(chosen && { mode: 'new', name: chosen.fixture.name }) });
    // A new address is sought only for new lights; in extend mode the address belongs to the
    // existing light.
    if (chosen || isNew) attempt(() => type({ address: findFreeAddressRange(show, count, universe) }));
  };
  // Runs inside attempt, which puts a refusal into the form. Selection, report and closing come
  // after the checks, so a refused change leaves the dialog open with its input.
  const add = () => {
    // The id can outlast its template in the loaded list. Without this check such a form would be
    // planned without a preset, as custom channels.
    refuseUnless(!form.templateId || preset !== undefined, 'This template is unavailable. Choose another template.');
    const request = { ...form, group: form.group || form.newGroup };
    if (isNew) {
      // Plans all lights in one show, so the batch is committed as a whole. The id function itself
      // is passed, not a single id, because the number of lights varies.
      const added = planQuickAddBatch(show, request, newLightId, preset);
      // Arguments are evaluated from left to right, so the text is read after the commit and holds
      // the message it left.
      refuseUnless(desk.commitShow(added.show), desk.status.get().text);
      desk.setWorkspace({ selected: added.fixtureIds });
      desk.report(`${lightCount} light(s) added / group and patch saved`);
    } else {
      // Needs no id function, because extending concerns one light and two ids are enough.
      const extended = addManualLight(show, request, { profile: newLightId(), fixture: newLightId() });
      refuseUnless(desk.commitShow(extended.show), desk.status.get().text);
      desk.setWorkspace({ selected: [extended.fixtureId] });
      desk.report('Channels added / group and patch saved / existing levels preserved');
    }
    onClose();
  };

  const newLabel = lightCount > 1 ? `Add ${lightCount} lights` : 'Add new light';
  // The lower of two limits: lights the show can still take, and lights that fit from this address
  // to the end of the universe. Starting at SLOTS - 9 leaves 10 slots, so 4 channels each allow 2
  // lights. The inner maximum prevents division by zero while the count is 0, and the outer one
  // keeps the limit from falling below the field's minimum of 1.
  const mostLights = Math.max(
    1,
    Math.min(MOST_LIGHTS - show.fixtures.length, Math.floor((SLOTS + 1 - address) / Math.max(1, count))),
  );
  // Shared by the number fields and spread first, so a field can override a value. The channel
  // count does so with a template, whose footprint becomes the minimum.
  const whole = { grow: true, loose: true, required: true, min: 1 };
  // The note near the end shows the range to be used: 3 lights of 4 channels from address 10 give
  // 10–21, while 4 channels added to a light of 6 at address 10 give 10–19. Templates without a
  // preset are listed as drafts but can't be chosen, and extending is disabled while a template is
  // set.
  return (
    <FormDialog
      title="Quick add lights and channels"
      name="Quick add channels"
      width={520}
      submit={isNew ? newLabel : 'Add channels'}
      error={useSignal(status).text}
      onSubmit={() => attempt(add)}
      onClose={onClose}
    >
      <Choice
        label="Template"
        of={[
          ['', 'Custom channels'],
          ...templates.map(
            ({ id, name, preset }) => [id, preset ? name : `${name} (worksheet draft)`, { disabled: !preset }] as const,
          ),
        ]}
        value={form.templateId}
        missing="Missing template"
        onValue={chooseTemplate}
      />
      <Row>
        <Choice
          grow
          label="Add as"
          of={[
            ['new', 'A new light'],
            ['extend', 'Extra channels on a previous light', { disabled: !light || form.templateId !== '' }],
          ]}
          value={mode}
          onValue={(chosen) => (chosen === 'new' ? beginNew() : extend(form.fixtureId))}
        />
        {isNew ? (
          <TextField
            grow
            label="Light name"
            required
            maxLength={preset ? LONGEST_NAME : LONGEST_BASE_NAME}
            value={form.name}
            onChange={({ target }) => type({ name: target.value })}
          />
        ) : (
          <Choice
            grow
            label="Previous light"
            of={lights.map(({ fixture: { id, name } }) => [id, name] as const)}
            value={form.fixtureId}
            missing="Missing light"
            onValue={extend}
          />
        )}
      </Row>
      {!isNew && (
        <p className={css.note}>
          Extra channels follow CH {footprint}. The starting address is this light’s first DMX channel. Existing levels
          stay; new channels start at zero.
        </p>
      )}
      <Row>
        <NumberField
          {...whole}
          label={isNew ? 'Channels per light' : 'Channels to add'}
          min={preset?.profile.footprint ?? 1}
          max={preset ? SLOTS : MOST_MANUAL_CHANNELS - footprint}
          value={count}
          onValue={(count) => change({ count })}
        />
        {isNew && (
          <NumberField
            {...whole}
            label="Number of lights"
            max={mostLights}
            value={lightCount}
            onValue={(lightCount) => change({ lightCount })}
          />
        )}
      </Row>
      <Row>
        <NumberField
          {...whole}
          label={isNew ? 'First light starting address' : 'Light starting address'}
          max={SLOTS}
          value={address}
          onValue={(address) => change({ address })}
        />
        <NumberField
          {...whole}
          label="Universe"
          max={UNIVERSES}
          value={universe}
          onValue={(universe) => type({ universe })}
        />
      </Row>
      <Row>
        <Choice
          grow
          label="Group"
          of={[...namedGroups(show), ['', 'Create new group…']]}
          value={form.group}
          onValue={(group) => change({ group })}
        />
        {!form.group && (
          <TextField
            grow
            label="New group name"
            required
            maxLength={LONGEST_NAME}
            value={form.newGroup}
            onChange={({ target }) => type({ newGroup: target.value })}
          />
        )}
      </Row>
      <p className={css.note}>
        Uses DMX addresses {address}–{address + (isNew ? count * lightCount : footprint + count) - 1}.{' '}
        {isNew && `${lightCount} light(s), ${count} channels each, placed consecutively. `}
        Overlaps and the whole batch are checked before saving.
      </p>
      {preset && hasNamedChoices(preset.profile) && <SimulationOnlyNotice />}
      {errors.map((text) => (
        <Notice key={text} tone="error">
          {text}
        </Notice>
      ))}
    </FormDialog>
  );
}
