/*
 * A form that edits one effect group as a draft: a name plus a list of lights, each paired with
 * one channel. Everything typed or ticked stays in local state, and the search text only narrows
 * which rows are drawn. Saving turns the members into targets and writes the changed library
 * through the console, and the caller hears of it only if that write went through. Cancelling just
 * calls back, so nothing has to be undone.
 */
import { type FormEvent, useState } from 'react';
import type { FixtureAttribute } from '../../../../shared/lighting/attributes.ts';
import { profilesByFixture } from '../../../../shared/lighting/fixtures.ts';
import { ActionList, Button, CheckBox, Choice, Column, Group, Row, TextField } from '../../../kit/index.ts';
import { type ChannelChoice, channelChoices, sharedChoices, withEffectGroup } from '../../model/effect-group-edits.ts';
import { LONGEST_NAME } from '../../model/show-edits.ts';
import { useConsole, useShow } from '../use-desk.ts';

/** A light that was just included has no channel yet. */
type Member = { readonly fixtureId: string; readonly attribute?: FixtureAttribute };

/**
 * Targets may lack a channel here, so the same shape carries a stored group and a new one whose
 * lights are still unassigned.
 */
export type GroupDraft = { readonly id: string; readonly name: string; readonly targets: readonly Member[] };

type EditorProps = {
  readonly group: GroupDraft;
  readonly onSaved: (id: string) => void;
  readonly onCancel: () => void;
};

/**
 * Turns choices into the value and label pairs that the kit's lists take.
 */
const entriesOf = (choices: readonly ChannelChoice[]) =>
  choices.map(({ attribute, label }) => [attribute, label] as const);

export function EffectGroupEditor({ group, onSaved, onCancel }: EditorProps) {
  const desk = useConsole();
  const show = useShow();
  const [name, setName] = useState(group.name);
  // The draft is read from the props on mount only. A caller that switches to another group has to
  // give the editor a new key, or the old name and lights would stay.
  const [included, setMembers] = useState(group.targets);
  const [query, setQuery] = useState('');
  const profiles = profilesByFixture(show);
  // Lights that are no longer in the show's profile map drop out here. Every change below builds
  // on this filtered list, so the first edit removes them from the state as well.
  const members = included.filter(({ fixtureId }) => profiles.has(fixtureId));
  const choicesOf = (fixtureId: string) => channelChoices(profiles.get(fixtureId));
  const shared = sharedChoices(members.map(({ fixtureId }) => choicesOf(fixtureId)));

  /** For that light, or for all. */
  const setChannel = (attribute: FixtureAttribute | undefined, only?: string) =>
    setMembers(members.map((one) => (one.fixtureId === (only ?? one.fixtureId) ? { ...one, attribute } : one)));
  // A newly ticked light goes to the end without a channel. Unticking discards its channel too, so
  // ticking it again means choosing anew.
  const include = (fixtureId: string, isIn: boolean) =>
    setMembers(isIn ? [...members, { fixtureId }] : members.filter((one) => one.fixtureId !== fixtureId));
  // Without preventDefault the browser would submit the form itself and reload the page.
  const save = (event: FormEvent) => {
    event.preventDefault();
    // Members without a channel yield no target, so a shorter list means something is still open.
    // With three members and two channels, 2 < 3 stops the save and clears the search, which
    // brings the third row back.
    const targets = members.flatMap(({ fixtureId, attribute }) => (attribute ? [{ fixtureId, attribute }] : []));
    // A light without a channel may be hidden by the search, where the form can't point at it.
    if (targets.length < members.length) return setQuery('');
    // The show is read from the console when this runs, and the group keeps the id of its draft.
    const store = () => desk.saveLightingLibrary(withEffectGroup(desk.show, { id: group.id, name, targets }));
    // A failed attempt leaves the form open with its input intact.
    if (desk.attempt('Effect group change failed', store)) onSaved(group.id);
  };

  return (
    <form aria-label="Edit effect group" onSubmit={save}>
      <Group title={show.effectGroups?.some(({ id }) => id === group.id) ? 'Edit effect group' : 'New effect group'}>
        <Row>
          <TextField
            grow
            autoFocus
            required
            label="Group name"
            aria-label="Effect group name"
            maxLength={LONGEST_NAME}
            value={name}
            onChange={({ target }) => setName(target.value)}
          />
          <TextField
            grow
            type="search"
            label="Find lights"
            value={query}
            onChange={({ target }) => setQuery(target.value)}
          />
        </Row>
        {shared.length > 0 && (
          <ActionList
            label="Channel for all included lights"
            prompt="Choose one channel for the group…"
            of={entriesOf(shared)}
            onValue={(attribute) => setChannel(attribute)}
          />
        )}
        <Column gap={2}>
          {show.fixtures
            .filter((fixture) => fixture.name.toLowerCase().includes(query.toLowerCase()))
            .map(({ id, name }) => {
              // The lookup goes through all members, not the visible rows, so a light hidden by
              // the search stays included and is still saved.
              const member = members.find(({ fixtureId }) => fixtureId === id);
              return (
                <Row key={id}>
                  <CheckBox
                    grow
                    label={name}
                    aria-label={`Include ${name} in effect group`}
                    checked={member !== undefined}
                    onChange={({ target }) => include(id, target.checked)}
                  />
                  {member && (
                    <Choice
                      grow
                      required
                      title="Channel"
                      aria-label={`Effect channel for ${name}`}
                      of={[[undefined, 'Choose channel…'], ...entriesOf(choicesOf(id))]}
                      value={member.attribute}
                      onValue={(attribute) => setChannel(attribute, id)}
                    />
                  )}
                </Row>
              );
            })}
        </Column>
        <Row>
          <Button tone="primary" type="submit">
            Save effect group
          </Button>
          <Button onClick={onCancel}>Cancel</Button>
        </Row>
      </Group>
    </form>
  );
}
