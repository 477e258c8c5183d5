/*
 * Draws three things in one panel: a line that creates buses, returns and groups, a line that adds
 * plain channels, and a row for each bus and group in the routing. Creation and removal run as
 * operations through the track menus or the shell, while renaming, level and mute go through
 * `change` as small edits of the routing. The counts read from the state decide which buttons are
 * disabled. A bus row also carries a plug-in strip with its own editor dock; a group has none,
 * because it lacks the `kind` field by which the rows tell the two apart.
 */
import { Fragment, useState } from 'react';
import { PluginEditorDock } from '../../effects/views/plugin-editor-dock.tsx';
import { Vst3InsertStrip } from '../../effects/views/vst3-insert-strip.tsx';
import {
  Button,
  NameField,
  NumberField,
  Slider,
  StatusLine,
  TextField,
  withDeleteConfirmation,
} from '../../kit/index.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import { trackMenus } from '../engine/track-menus.ts';
import { vst3Rack } from '../engine/vst3-inserts.ts';
import { MOST_CHANNELS } from '../model/channel.ts';
import { decibels, MOST_FADER } from '../model/readings.ts';
import { MOST_BUSES, MOST_GROUPS, type TrackRole } from '../model/routing.ts';
import { changeBus } from '../model/routing-edits.ts';
import { removeAudioBus } from '../operations/routing.ts';
import { addMixerTrack, growChannelList } from '../operations/tracks.ts';
import css from './audio-tools.module.css';
import { useRouting } from './use-routing.ts';

/** Makes bus channels, and shows the buses and groups that have no strip: a project can bring such. */
export function RoutingConsole() {
  const shell = useShell();
  const menus = useEngine(trackMenus);
  // `change` takes a function of the routing, so a rename or a fader move builds on the `now` it
  // is given and not on the routing of this drawing.
  const { routing, change, status } = useRouting();
  const count = useSelected(({ mixer }) => mixer.channels.length);
  const [name, setName] = useState('');
  // Holds a whole number, since typed values are rounded. `growChannelList` is given the wanted
  // total and not the increase: with 24 channels and 8 here it is called with 32.
  const [more, setMore] = useState(8);
  const full = count >= MOST_CHANNELS;
  // Submix buses and FX returns count against the same limit, as both kinds sit in
  // `routing.buses`. Groups have a limit of their own, but the channel limit closes all three
  // buttons.
  const noBus = full || routing.buses.length >= MOST_BUSES;

  // The name loses its outer spaces first, so a field of blanks reaches the operation as an empty
  // string. The field is then cleared, ready for the next track.
  const create = (role: TrackRole) => {
    menus.changeLayout(addMixerTrack, role, name.trim());
    setName('');
  };
  return (
    <section className={css.tool} aria-label="Audio buses and groups">
      <h3>Tracks, buses &amp; sends</h3>
      <div className={css.line}>
        <TextField
          grow
          label="Name"
          aria-label="New audio bus or group name"
          maxLength={120}
          value={name}
          onChange={({ target }) => setName(target.value)}
        />
        <Button disabled={noBus} onClick={() => create('bus')}>
          Add submix bus
        </Button>
        <Button disabled={noBus} onClick={() => create('send')}>
          Add FX return
        </Button>
        <Button disabled={full || routing.groups.length >= MOST_GROUPS} onClick={() => create('group')}>
          Add group
        </Button>
      </div>
      <div className={css.line}>
        <NumberField
          label="More channels"
          aria-label="Channels to add"
          style={{ width: 96 }}
          min={1}
          max={256}
          value={more}
          onValue={(typed) => setMore(Math.round(typed))}
        />
        <Button disabled={full} onClick={() => shell.run(growChannelList, count + more)}>
          Add channels
        </Button>
        <span className={css.note}>{count} mixer channels; device inputs remain separate.</span>
      </div>
      <StatusLine of={status} />
      {[...routing.buses, ...routing.groups].map((one) => (
        <Fragment key={one.id}>
          <div className={css.line}>
            <NameField
              label={'kind' in one ? `${one.kind} → Master` : 'Channel group'}
              aria-label={`Rename ${one.name}`}
              maxLength={120}
              value={one.name}
              onValue={(typed) => change((now) => changeBus(now, one.id, { name: typed }))}
            />
            <Slider
              grow
              label="Level"
              aria-label={`${one.name} level`}
              max={MOST_FADER}
              step={0.01}
              value={one.level}
              reading={decibels(one.level)}
              onChange={({ target }) => change((now) => changeBus(now, one.id, { level: target.valueAsNumber }))}
            />
            <Button
              tone="mute"
              pressed={one.mute}
              onClick={() => change((now) => changeBus(now, one.id, { mute: !one.mute }))}
            >
              {one.mute ? 'Unmute' : 'Mute'}
            </Button>
            <Button
              tone="quiet"
              onClick={withDeleteConfirmation(() => shell.run(removeAudioBus, one.id), `Remove ${one.name}`)}
            >
              Remove
            </Button>
          </div>
          {'kind' in one && <BusPlugins id={one.id} label={one.name} />}
        </Fragment>
      ))}
    </section>
  );
}

/**
 * Being a component per bus gives each bus its own open editor. The row's key is the bus id, so
 * that state stays with its bus when others are added or removed.
 */
function BusPlugins({ id, label }: { readonly id: string; readonly label: string }) {
  const rack = useEngine(vst3Rack);
  // `undefined` means that no editor is open. The first plug-in has index 0, so the check below
  // must compare with `undefined`; a plain truth test would never open the dock for it.
  const [index, edit] = useState<number>();
  return (
    <>
      <Vst3InsertStrip rack={rack} chainId={id} label={label} onEdit={edit} />
      {index !== undefined && (
        <PluginEditorDock rack={rack} selection={{ id, index, label }} onClose={() => edit(undefined)} />
      )}
    </>
  );
}
