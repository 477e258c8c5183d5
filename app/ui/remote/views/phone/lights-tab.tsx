/*
 * Controls the lighting from four sections, with the grand master always at the foot. Each section
 * is a component that takes the same `view` and draws its own part of it, or says that nothing has
 * been made yet. Presses and faders build commands from ids in that `view`, and what they show
 * comes back with a later one. Only the choice of section is kept on the phone.
 */
import { useState } from 'react';
import type { RemoteItem } from '../../../../shared/remote-state.ts';
import { Choice } from '../../../kit/choice.tsx';
import { List } from '../../../kit/list-row.tsx';
import { Badge, EmptyState } from '../../../kit/signs.tsx';
import { minutesAndSeconds } from '../../model/phone-words.ts';
import { Card, Keys, Sections, Sheet, Strip } from './parts.tsx';
import { Press, PressRow } from './press.tsx';
import { ThumbFader } from './thumb-fader.tsx';
import { type AreaProps, useSend } from './use-paired.ts';

/**
 * These components are function declarations further down, which are hoisted, so they can be
 * listed before they appear. `names` repeats the keys as a tuple because it fixes the order of the
 * buttons and gives the state its exact union of names.
 */
const sections = { Scenes, Timelines, Groups, Fixtures };
const names = ['Scenes', 'Timelines', 'Groups', 'Fixtures'] as const;

export function LightsTab({ view }: AreaProps) {
  const [name, setName] = useState<(typeof names)[number]>('Scenes');
  // The capital letter matters: JSX would take a lowercase `section` for an HTML element.
  const Section = sections[name];
  return (
    <Sheet
      head={<Sections names={names} value={name} onValue={setName} />}
      foot={
        <ThumbFader label="Grand master" value={view.master} command={(value) => ({ type: 'light.master', value })} />
      }
    >
      <Section view={view} />
    </Sheet>
  );
}

/** Scenes and timelines share one catalog, but commands take their bare ids. */
const ofKind = (items: readonly RemoteItem[], prefix: 'scene:' | 'timeline:') =>
  items.filter(({ id }) => id.startsWith(prefix)).map((item) => ({ ...item, id: item.id.slice(prefix.length) }));

/**
 * `of` is a lowercase plural that ends the title, as in "No scenes".
 */
const Nothing = ({ of }: { readonly of: string }) => (
  <EmptyState title={`No ${of}`}>They are made in Lighting Control, on the computer.</EmptyState>
);

function Scenes({ view: { items } }: AreaProps) {
  // "scene:warm" becomes "warm" here, which is the id that `light.scene` takes. Items of the other
  // kind are left out.
  const scenes = ofKind(items, 'scene:');
  if (scenes.length === 0) return <Nothing of="scenes" />;
  return (
    <List aria-label="Scenes">
      {scenes.map(({ id, name, live }) => (
        <PressRow key={id} title={name} onAir={live ? 'live' : undefined} command={{ type: 'light.scene', id }} />
      ))}
    </List>
  );
}

/**
 * Draws a card for each timeline, but only the one whose bare id equals `timeline` is running. The
 * others show their length, offer no Pause or Stop, and have no position fader.
 */
function Timelines({ view: { items, timeline, paused, position } }: AreaProps) {
  const timelines = ofKind(items, 'timeline:');
  if (timelines.length === 0) return <Nothing of="timelines" />;
  return timelines.map(({ id, name, loop, duration = 0 }) => {
    const runs = id === timeline;
    const sign = runs ? (
      <Badge tone="live">{paused ? 'PAUSED' : 'LIVE'}</Badge>
    ) : (
      <Badge>{minutesAndSeconds(duration)}</Badge>
    );
    // Play has a command on each card, whereas Pause and Stop have one only while this timeline
    // runs. One key serves as Pause and Resume, so `paused` must pick both its word and its
    // command. Loop sends the opposite of the state that is shown.
    return (
      <Card key={id} title={name.replace(/^Timeline · /, '')} sign={sign}>
        <Keys>
          <Press tone="air" command={{ type: 'light.timeline.play', id }}>
            Play
          </Press>
          <Press command={runs ? { type: paused ? 'light.timeline.resume' : 'light.timeline.pause', id } : undefined}>
            {runs && paused ? 'Resume' : 'Pause'}
          </Press>
          <Press command={runs ? { type: 'light.timeline.stop', id } : undefined}>Stop</Press>
          <Press pressed={loop} command={{ type: 'light.timeline.loop', id, value: !loop }}>
            Loop
          </Press>
        </Keys>
        {runs && duration > 0 && (
          <ThumbFader
            label="Position"
            max={duration}
            step={100}
            reading={(ms) => `${minutesAndSeconds(ms)} / ${minutesAndSeconds(duration)}`}
            value={position}
            command={(value) => ({ type: 'light.timeline.seek', id, value })}
          />
        )}
      </Card>
    );
  });
}

/**
 * A group is addressed by id, and its name goes along as `expected`: moving "Back" to 0.79 sends
 * its id, 0.79 and "Back". The inner `value` is the fader's new one and hides the group's current
 * one.
 */
function Groups({ view: { groups = [] } }: AreaProps) {
  if (groups.length === 0) return <Nothing of="groups" />;
  return groups.map(({ id, name, value }) => (
    <ThumbFader
      key={id}
      label={name}
      value={value}
      command={(value) => ({ type: 'light.group', id, value, expected: name })}
    />
  ));
}

/**
 * Shows the channels of one fixture, which the computer selects: choosing in the list only sends a
 * command, and `fixture` and `channels` follow in a later `view`. Fader keys include the fixture,
 * so channels with the same id on two fixtures don't share a fader or a drag in progress.
 * `expected` ties a value to the fixture whose channels were on screen.
 */
function Fixtures({ view: { fixtures = [], fixture = '', channels = [] } }: AreaProps) {
  // The list is not a `Press`, so it needs its own sender to show that a selection is under way.
  const [isUnderWay, send] = useSend();
  if (fixtures.length === 0) return <Nothing of="fixtures" />;
  return (
    <>
      <Strip>
        <Choice
          aria-label="Fixture"
          data-under-way={isUnderWay}
          of={fixtures.map(({ id, name, detail }) => [id, [name, detail].filter(Boolean).join(' · ')])}
          value={fixture}
          missing="Choose a fixture"
          onValue={(id) => send({ type: 'light.fixture.select', id })}
        />
        <Press command={{ type: 'light.programmer.clear' }}>Release all</Press>
      </Strip>
      {channels.map(({ id, name, value }) => (
        <ThumbFader
          key={`${fixture} ${id}`}
          label={name}
          value={value}
          command={(value) => ({ type: 'light.channel', id, value, expected: fixture })}
        />
      ))}
    </>
  );
}
