/*
 * Shows where a channel's sound goes and lets the user change it. The button sums up the outputs
 * from the state, and the popover's content edits them through the `change` of `useRouting`. Two
 * kinds of bus meet here: channels whose role is 'bus', which hold a receive for this channel on
 * their own side, and the entries of `routing.buses`, which the channel's route names as its `bus`
 * or among its `sends`. An edit therefore lands on the bus channel in the first case and on this
 * channel's route in the second.
 */
import { CheckBox, Choice, Column, Popover, Slider, StatusLine } from '../../kit/index.ts';
import { useSelected } from '../../shell/views/use-shell.ts';
import type { MixerState } from '../model/mixer-state.ts';
import { decibels } from '../model/readings.ts';
import { type AudioRouting, channelRole, channelRouteOf, type Send } from '../model/routing.ts';
import { changeRoute, fullReceive, setReceive } from '../model/routing-edits.ts';
import { goesToMaster } from '../model/signal-flow.ts';
import css from './mixer-strip.module.css';
import { useRouting } from './use-routing.ts';

type Props = { readonly id: string; readonly label: string };

/**
 * The connection is stored at the receiving channel, under the sender's id. A bus without an entry
 * in `routing.channels`, or without any receives, counts as not receiving.
 */
const receives = (routing: AudioRouting, busId: string, id: string) => !!routing.channels[busId]?.receives?.[id];

/**
 * `except` is the channel being routed, so a bus is never offered to itself. The result keeps the
 * order of the desk.
 */
const busChannels = ({ channels, routing }: Pick<MixerState, 'channels' | 'routing'>, except: string) =>
  channels.filter(({ id }) => id !== except && channelRole(routing, id) === 'bus');

/**
 * Joins the names in a fixed order: Master, then bus channels, then the submix. A channel that
 * Master doesn't take, that the bus channel "Drums" receives and whose route names the bus "Room"
 * reads "Drums, Room". With no output at all the empty text becomes "None".
 */
function outputsOf(mixer: MixerState, id: string): string {
  const { routing } = mixer;
  const buses = busChannels(mixer, id).filter((bus) => receives(routing, bus.id, id));
  const submix = routing.buses.filter((bus) => bus.id === routing.channels[id]?.bus);
  // Whether a bus channel receives this one is part of the decision about Master, so `buses` has
  // to be found first. `Outputs` passes the same fact, which keeps the tick and the summary in
  // agreement.
  const direct = goesToMaster(routing, id, buses.length > 0) ? ['Master'] : [];
  return [...direct, ...[...buses, ...submix].map(({ name }) => name)].join(', ') || 'None';
}

/** Where a channel goes. */
export function ChannelRoutingPopover({ id, label }: Props) {
  // The selector returns finished text rather than a list, so equal outputs give an equal value.
  const outputs = useSelected(({ mixer }) => outputsOf(mixer, id));
  const summary = `Output: ${outputs}`;
  return (
    <Popover
      title={`${label}: Outputs`}
      button={
        <button type="button" className={css.output} title={summary} aria-label={summary}>
          <span>→</span> {outputs}
        </button>
      }
    >
      <Outputs id={id} label={label} />
    </Popover>
  );
}

function Outputs({ id, label }: Props) {
  const { routing, change, status } = useRouting();
  const buses = busChannels({ routing, channels: useSelected(({ mixer }) => mixer.channels) }, id);
  // `channelRouteOf` supplies the route that the controls below show, whereas `outputsOf` reads
  // the raw entry and has to allow for its absence.
  const { bus, group, sends } = channelRouteOf(routing, id);
  const isReceived = buses.some((one) => receives(routing, one.id, id));
  // Builds one send in layers: the defaults, then what is stored, then the changed field. Ticking
  // "Pre-fader" on a bus that has no send yet stores `{ level: 0, pre: true }`; moving the slider
  // to 0.5 after that keeps `pre` and gives `{ level: 0.5, pre: true }`. The channel's other sends
  // are copied along, because `sends` is handed over as one object.
  const send = (busId: string, fields: Partial<Send>) =>
    change((now) =>
      changeRoute(now, id, { sends: { ...sends, [busId]: { level: 0, pre: false, ...sends[busId], ...fields } } }),
    );

  // A tick at a bus channel edits that bus's receives: on stores `fullReceive`, off stores
  // undefined. The two lists write to this channel's route instead. Their first entries, 'master'
  // and the empty string, are the values stored for no additional bus and for no group. An id
  // whose bus or group is no longer listed shows as deleted.
  return (
    <Column data-midi-scope={`audio-track:${id}`} style={{ width: 220 }}>
      <Column gap={0}>
        <CheckBox
          label="Master"
          aria-label={`${label} output to Master`}
          checked={goesToMaster(routing, id, isReceived)}
          onChange={({ target }) => change((now) => changeRoute(now, id, { masterEnabled: target.checked }))}
        />
        {buses.map((one) => (
          <CheckBox
            key={one.id}
            label={one.name}
            aria-label={`${label} output to ${one.name}`}
            checked={receives(routing, one.id, id)}
            onChange={({ target }) =>
              change((now) => setReceive(now, one.id, id, target.checked ? fullReceive : undefined))
            }
          />
        ))}
      </Column>
      <StatusLine of={status} />
      <Choice
        label="Additional bus"
        aria-label={`${label} output bus`}
        of={[
          ['master', 'None'],
          ...routing.buses.filter(({ kind }) => kind === 'submix').map(({ id, name }) => [id, name] as const),
        ]}
        value={bus}
        missing="Deleted bus"
        onValue={(chosen) => change((now) => changeRoute(now, id, { bus: chosen }))}
      />
      <Choice
        label="Group"
        aria-label={`${label} group`}
        of={[['', 'No group'], ...routing.groups.map(({ id, name }) => [id, name] as const)]}
        value={group}
        missing="Deleted group"
        onValue={(chosen) => change((now) => changeRoute(now, id, { group: chosen }))}
      />
      {routing.buses
        .filter(({ kind }) => kind === 'fx')
        .map((one) => (
          <Column key={one.id} gap={0}>
            <Slider
              label={`${one.name} send`}
              aria-label={`${label} send to ${one.name}`}
              max={1}
              step={0.01}
              value={sends[one.id]?.level ?? 0}
              reading={decibels(sends[one.id]?.level ?? 0)}
              onChange={({ target }) => send(one.id, { level: target.valueAsNumber })}
            />
            <CheckBox
              label="Pre-fader"
              checked={sends[one.id]?.pre ?? false}
              onChange={({ target }) => send(one.id, { pre: target.checked })}
            />
          </Column>
        ))}
    </Column>
  );
}
