import { useState } from 'react';
import {
  ActionList,
  Button,
  CheckBox,
  Choice,
  Column,
  Row,
  Slider,
  StatusLine,
  withDeleteConfirmation,
} from '../../kit/index.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import { AudioToolWindow } from '../../shell/views/audio-tool-window.tsx';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import { decibels, MOST_FADER } from '../model/readings.ts';
import { channelRole, receivesOf, type Send, type TrackRole, trackRoleLabels } from '../model/routing.ts';
import { fullReceive, setReceive } from '../model/routing-edits.ts';
import { changeTrackRole, letChannelGo } from '../operations/routing.ts';
import css from './mixer-strip.module.css';
import { useRouting } from './use-routing.ts';

/** Where a send starts when it is switched on. */
const FIRST_SEND = 0.2;

type Props = { readonly id: string; readonly label: string };

/** What a channel is, and whom it hears. */
export function TrackRoleReceives({ id, label }: Props) {
  const shell = useShell();
  const role = useSelected(({ mixer }) => channelRole(mixer.routing, id));
  const count = useSelected(({ mixer }) => receivesOf(mixer.routing, id).length);
  const [open, setOpen] = useState(false);

  const changeRole = (wanted: TrackRole) => {
    try {
      shell.run(changeTrackRole, id, wanted);
      if (wanted === 'track') setOpen(false);
    } catch (problem) {
      shell.say(sentenceOf(problem, 'Invalid track role'));
    }
  };
  return (
    <>
      <div className={css.pair}>
        <Choice
          grow
          aria-label={`${label} role`}
          title="Track role"
          of={trackRoleLabels}
          value={role}
          onValue={changeRole}
        />
        {role !== 'track' && (
          <Button
            aria-label={`${label} receives`}
            title="Open receive routing"
            aria-expanded={open}
            onClick={() => setOpen(!open)}
          >
            ⇄ {count}
          </Button>
        )}
      </div>
      {open && role !== 'track' && (
        <AudioToolWindow kind="fx" title={`${label} — Receives`} width={560} onClose={() => setOpen(false)}>
          <Receives id={id} label={label} />
        </AudioToolWindow>
      )}
    </>
  );
}

function Receives({ id, label }: Props) {
  const shell = useShell();
  const { routing, change, status } = useRouting();
  const channels = useSelected(({ mixer }) => mixer.channels);
  const role = channelRole(routing, id);
  const receives = new Map(receivesOf(routing, id));
  const offered = channels.filter(
    (one) => one.id !== id && !receives.has(one.id) && channelRole(routing, one.id) !== 'group',
  );
  const set = (source: string, receive: Send) => change((now) => setReceive(now, id, source, receive));

  return (
    <Column role="group" aria-label={`${label} receive routing`} data-midi-scope={`audio-track:${id}`} gap={10}>
      <ActionList
        label="Receive audio from"
        aria-label={`${label} receive audio from`}
        prompt="Choose a track…"
        of={offered.map((one) => [one.id, one.name] as const)}
        onValue={(source) => set(source, fullReceive)}
      />
      <StatusLine of={status} />
      {receives.size === 0 && <p>No tracks added yet.</p>}
      {[...receives].map(([source, receive]) => (
        <Row key={source} gap={12} style={{ alignItems: 'end' }}>
          <Slider
            grow
            label={channels.find((one) => one.id === source)?.name ?? 'Unavailable track'}
            aria-label={`${label} receive level from ${source}`}
            title="Level"
            max={MOST_FADER}
            step={0.01}
            value={receive.level}
            reading={receive.level > 0 ? decibels(receive.level) : 'Off'}
            onChange={({ target }) => set(source, { ...receive, level: target.valueAsNumber })}
          />
          {role === 'send' && (
            <CheckBox
              label="Enable send"
              aria-label={`${label} enable send from ${source}`}
              checked={receive.level > 0}
              onChange={({ target }) => set(source, { ...receive, level: target.checked ? FIRST_SEND : 0 })}
            />
          )}
          {role !== 'group' && (
            <CheckBox
              label="Pre-fader"
              aria-label={`${label} pre-fader from ${source}`}
              checked={receive.pre}
              onChange={({ target }) => set(source, { ...receive, pre: target.checked })}
            />
          )}
          <Button
            tone="quiet"
            aria-label={`${label} remove receive from ${source}`}
            onClick={withDeleteConfirmation(() => shell.run(letChannelGo, id, source), 'Remove receive')}
          >
            Remove
          </Button>
        </Row>
      ))}
    </Column>
  );
}
