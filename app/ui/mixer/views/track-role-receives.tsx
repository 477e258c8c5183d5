import { useState } from 'react';
import { Button, CheckBox, Column, Notice, Row, Select, Slider, withDeleteConfirmation } from '../../kit/index.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import { AudioToolWindow } from '../../shell/views/audio-tool-window.tsx';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import { decibels, MOST_FADER } from '../model/readings.ts';
import { channelRole, isTrackRole, receivesOf, type Send, trackRoleLabels } from '../model/routing.ts';
import { fullReceive, setReceive } from '../model/routing-edits.ts';
import { changeTrackRole } from '../operations/routing.ts';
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

  const changeRole = (wanted: string) => {
    try {
      if (isTrackRole(wanted)) shell.run(changeTrackRole, id, wanted);
      if (wanted === 'track') setOpen(false);
    } catch (problem) {
      shell.say(sentenceOf(problem, 'Invalid track role'));
    }
  };
  return (
    <>
      <div className={css.pair}>
        <Select
          grow
          aria-label={`${label} role`}
          title="Track role"
          value={role}
          onChange={({ target }) => changeRole(target.value)}
        >
          {Object.entries(trackRoleLabels).map(([value, words]) => (
            <option key={value} value={value}>
              {words}
            </option>
          ))}
        </Select>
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
  const { routing, change, problem } = useRouting();
  const channels = useSelected(({ mixer }) => mixer.channels);
  const role = channelRole(routing, id);
  const receives = new Map(receivesOf(routing, id));
  const offered = channels.filter(
    (one) => one.id !== id && !receives.has(one.id) && channelRole(routing, one.id) !== 'group',
  );
  const set = (source: string, receive?: Send) => change((now) => setReceive(now, id, source, receive));

  return (
    <Column role="group" aria-label={`${label} receive routing`} data-midi-scope={`audio-track:${id}`} gap={10}>
      <Select
        label="Receive audio from"
        aria-label={`${label} receive audio from`}
        value=""
        onChange={({ target }) => set(target.value, fullReceive)}
      >
        <option value="">Choose a track…</option>
        {offered.map((one) => (
          <option key={one.id} value={one.id}>
            {one.name}
          </option>
        ))}
      </Select>
      {problem && <Notice tone="error">{problem}</Notice>}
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
            onClick={withDeleteConfirmation(() => set(source), 'Remove receive')}
          >
            Remove
          </Button>
        </Row>
      ))}
    </Column>
  );
}
