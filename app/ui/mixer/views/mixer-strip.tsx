/*
 * Draws one channel strip of the desk, from its name and input down to its fader, solo and mute.
 * `MixerStrip` picks the channel by its place and `Strip` draws it; edits are sent back by the
 * channel's id, so they don't depend on the order. Plain fields go through `update`, whereas
 * arming goes through the engine, because it concerns the input as well. The strip's own surface
 * selects the track and opens its menu, and both handlers first make sure that the event really
 * belongs to the strip and not to a control or popup.
 */
import { type CSSProperties, type MouseEvent, memo } from 'react';
import type { StripPart } from '../../control/model/commands.ts';
import { controlMappingProps } from '../../control/model/control-mapping.ts';
import { Button, CheckBox, Fader, Meter, MeterReading, NameField, ParameterKnob, Slider } from '../../kit/index.ts';
import { controlAround, elementOf } from '../../shell/engine/controls.ts';
import { useContextMenu } from '../../shell/views/use-context-menu.ts';
import { useEngine } from '../../shell/views/use-engine.ts';
import { useSelected, useShell } from '../../shell/views/use-shell.ts';
import { changeChannelInput } from '../engine/channel-inputs.ts';
import { mixerEngine } from '../engine/mixer.ts';
import type { MixerMeters } from '../engine/running-mixer.ts';
import { trackMenus } from '../engine/track-menus.ts';
import type { AudioChannel } from '../model/channel.ts';
import { decibels, faderScale, MOST_FADER, panReading } from '../model/readings.ts';
import { channelRole } from '../model/routing.ts';
import { selectAudioChannel, updateAudioChannel } from '../operations/channels.ts';
import { chooseTrack } from '../operations/selection.ts';
import { ChannelRoutingPopover } from './channel-routing-popover.tsx';
import css from './mixer-strip.module.css';
import { StripEffects } from './strip-effects.tsx';
import { InputReadout, StripInput } from './strip-input.tsx';
import { STRIP_PITCH, TrackDragHandle } from './track-drag-handle.tsx';
import { TrackRoleReceives } from './track-role-receives.tsx';

/**
 * Spread into the knob, so the names have to be those of its props. -1 and 1 are the ends of the
 * range and 0, the middle, is what a reset returns to.
 */
const PAN = { min: -1, max: 1, step: 0.01, resetValue: 0 };

/** The channel at that place of the desk. It is drawn again only for changes of its own. */
export const MixerStrip = memo(function MixerStrip({ index }: { readonly index: number }) {
  // A place past the end of the list gives undefined, and then nothing is drawn. `memo` holds back
  // drawings caused by the parent alone, since `index` is the only prop.
  const channel = useSelected(({ mixer }) => mixer.channels[index]);
  return channel && <Strip channel={channel} index={index} />;
});

/** What was clicked on the strip itself. Its windows and popups are its children only to React. */
function ownTarget({ target, currentTarget }: MouseEvent): HTMLElement | undefined {
  // React passes events from a portal up through the component tree, so a click in an open popup
  // reaches the strip's handlers too. `contains` asks the real document instead, where the popup
  // isn't inside the strip.
  const element = elementOf(target);
  return element && currentTarget.contains(element) ? element : undefined;
}

function Strip({ channel, index }: { readonly channel: AudioChannel; readonly index: number }) {
  const { id, name, armed, mute } = channel;
  const shell = useShell();
  const mixer = useEngine(mixerEngine);
  const menus = useEngine(trackMenus);
  const openContextMenu = useContextMenu();
  // The comparison is made within the selector, so the result is a boolean for this strip. When
  // the selection moves between two other strips, this one's value stays false.
  const selected = useSelected(({ mixer }) => mixer.selectedChannelId === id);
  // Being the selected channel and being part of the selection are separate facts with separate
  // attributes; the check box follows this one.
  const inSelection = useSelected(({ mixer }) => mixer.selection.ids.includes(id));
  // A group master gets no effects button, and a disabled "No output" button takes the place of
  // the routing popover.
  const isGroup = useSelected(({ mixer }) => channelRole(mixer.routing, id) === 'group');
  const expanded = useSelected(({ mixer }) => mixer.viewMode === 'expanded');
  // Index 3 is the type of the operation's last argument here: `shell.run` supplies the first two,
  // `id` is the third and `fields` the fourth. A change in the operation's parameters has to be
  // followed in this index.
  const update = (fields: Parameters<typeof updateAudioChannel>[3]) => void shell.run(updateAudioChannel, id, fields);
  // Looks the level up by channel id and not by place, so the meter stays with its channel when
  // strips are moved.
  const peak = ({ channels }: MixerMeters) => channels.get(id);
  // Mappings go by place, counted from 1: the fader of the strip at index 2 is
  // "audio.channel-3.fader". A strip that moves takes over the mapping of its new place.
  const learnt = (part: StripPart, hint?: string) => controlMappingProps(`audio.channel-${index + 1}.${part}`, hint);

  // A press on a control isn't also taken as a press on the strip, otherwise muting a channel
  // would select it too. The click itself is passed on, so `chooseTrack` can see which keys were
  // held.
  const choose = (click: MouseEvent) => {
    const element = ownTarget(click);
    if (element && !controlAround(element)) shell.run(chooseTrack, id, click);
  };
  const openMenu = (click: MouseEvent) => {
    const element = ownTarget(click);
    // An event that was already handled on its way up has its default prevented, and it must not
    // open a second menu.
    if (!element || click.defaultPrevented) return;
    // Controls keep their own context menu, with one exception: the handle marked
    // `data-strip-handle` opens the strip's menu although it counts as a control.
    if (controlAround(element) && !element.closest('[data-strip-handle]')) return;
    // The clicked element goes along with the channel, so the menu can depend on where the strip
    // was hit.
    const { label, actions, detail } = menus.mixerStripMenu(channel, element);
    openContextMenu(click, label, actions, detail);
  };

  // Strips are placed by number: index 3 lies three pitches from the left, so the strip's place
  // depends on `STRIP_PITCH` and not on its neighbours. The flags use `|| undefined` because React
  // would write a false data attribute as the text "false", and a style rule that asks only
  // whether it is there would still match. The check box is read-only and acts on the click
  // instead of the change, since it needs the Shift key; `toggle` adds or removes this track. The
  // high-pass slider is left out of the compact view, but its value stays stored.
  return (
    // biome-ignore lint/a11y/useKeyWithClickEvents: its check box and its number select it by keys
    <fieldset
      className={css.strip}
      style={{ left: index * STRIP_PITCH, '--tint': channel.color } as CSSProperties}
      aria-label={name}
      data-audio-track-id={id}
      data-midi-scope={`audio-track:${id}`}
      data-selected={selected || undefined}
      data-multi-selected={inSelection || undefined}
      data-unarmed={!armed || undefined}
      data-separator-after={channel.separatorAfter || undefined}
      onClick={choose}
      onContextMenu={openMenu}
    >
      <div className={css.head}>
        <TrackDragHandle id={id} name={name} />
        <CheckBox
          aria-label={`Select track ${name}`}
          title="Select"
          checked={inSelection}
          readOnly
          onClick={({ shiftKey }) => shell.run(chooseTrack, id, { shiftKey, toggle: true })}
        />
      </div>
      <NameField
        aria-label={`${name} name`}
        data-track-name={id}
        maxLength={120}
        value={name}
        onValue={(typed) => update({ name: typed })}
      />
      <div className={css.setup}>
        <StripInput channel={channel} />
      </div>
      <div className={css.preamp}>
        <Slider
          label="Trim"
          aria-label={`${name} trim`}
          data-gain
          data-default-value={1}
          max={2}
          step={0.01}
          value={channel.gain}
          reading={decibels(channel.gain)}
          onChange={({ target }) => update({ gain: target.valueAsNumber })}
        />
        <Button pressed={channel.phase} title="Inverts the polarity" onClick={() => update({ phase: !channel.phase })}>
          PH
        </Button>
      </div>
      {expanded && (
        <Slider
          label="HPF"
          aria-label={`${name} high-pass`}
          min={20}
          max={220}
          value={channel.hpf}
          reading={`${channel.hpf} Hz`}
          onChange={({ target }) => update({ hpf: target.valueAsNumber })}
        />
      )}
      <div className={css.keys}>
        <Button
          pressed={armed}
          title="Connects the input and opens the fader"
          onClick={() => changeChannelInput(shell, mixer, id, { armed: !armed })}
        >
          ARM
        </Button>
        <Button
          pressed={channel.monitor}
          title="Adds it to the monitor's MON channels"
          onClick={() => update({ monitor: !channel.monitor })}
        >
          MON
        </Button>
      </div>
      <div className={css.setup}>
        <TrackRoleReceives id={id} label={name} />
      </div>
      <div className={css.pair}>
        {!isGroup && <StripEffects stripId={id} label={name} />}
        {isGroup ? (
          <Button disabled title="A group master carries no sound: it sets the level of the channels that it receives">
            No output
          </Button>
        ) : (
          <ChannelRoutingPopover id={id} label={name} />
        )}
      </div>
      <ParameterKnob
        {...PAN}
        compact
        label={`${name} pan`}
        caption="PAN"
        value={channel.pan}
        format={panReading}
        onChange={(pan) => update({ pan })}
      />
      <Fader
        {...learnt('fader')}
        aria-label={`${name} fader`}
        data-gain
        data-default-value={1}
        max={MOST_FADER}
        value={channel.fader}
        reading={decibels(channel.fader)}
        scale={faderScale}
        onValue={(fader) => update({ fader })}
      >
        <Meter aria-label={`${name} peak meter`} source={mixer.meters} level={peak} />
      </Fader>
      <span className={css.peak} title="PEAK">
        <MeterReading source={mixer.meters} level={peak} /> dBFS
      </span>
      <div className={css.cuts}>
        <Button
          aria-label={`${name} solo`}
          title="Solo"
          pressed={channel.solo}
          onClick={() => update({ solo: !channel.solo })}
        >
          S
        </Button>
        <Button
          {...learnt('mute', 'Mute')}
          tone="mute"
          aria-label={`${name} mute`}
          pressed={mute}
          onClick={() => update({ mute: !mute })}
        >
          M
        </Button>
      </div>
      <button
        {...learnt('select', name)}
        type="button"
        className={css.number}
        onClick={() => shell.run(selectAudioChannel, id)}
      >
        {index + 1}
        <InputReadout channel={channel} />
      </button>
    </fieldset>
  );
}
