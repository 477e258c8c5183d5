import type { Vst3Rack } from '../../effects/engine/vst3-rack.ts';
import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import type { Engines } from '../../shell/engines.ts';
import type { ControlMenu, MenuAction } from '../../shell/model/context-menu.ts';
import type { Operation } from '../../shell/operation.ts';
import type { Shell } from '../../shell/shell.ts';
import { Signal } from '../../shell/signal.ts';
import type { AudioChannel } from '../model/channel.ts';
import { channelOf, selectedTracks } from '../model/mixer-state.ts';
import { channelRole } from '../model/routing.ts';
import { selectAudioChannel, updateAudioChannel } from '../operations/channels.ts';
import { selectTracks, updateTracks } from '../operations/selection.ts';
import {
  addMixerTrack,
  deleteMixerTrack,
  deleteSelectedChannels,
  duplicateMixerTrack,
  groupSelectedChannels,
  isFull,
  restoreDeletedTrack,
} from '../operations/tracks.ts';
import { isSongOrTakeBusy } from './song-mixer.ts';
import { type SongStudio, songStudio } from './song-studio.ts';
import { vst3Rack } from './vst3-inserts.ts';

export type TrackSetWish = { readonly mode: 'add' } | { readonly mode: 'save'; readonly ids: readonly string[] };

/** The right-click menus of the desk, and the one way by which its layout is changed. */
export class TrackMenus {
  /** What the dialog of the track sets is open for. */
  readonly trackSetWish = new Signal<TrackSetWish | undefined>(undefined);
  readonly #shell: Shell;
  readonly #studio: SongStudio;
  readonly #plugins: Vst3Rack;

  constructor(shell: Shell, studio: SongStudio, plugins: Vst3Rack) {
    this.#shell = shell;
    this.#studio = studio;
    this.#plugins = plugins;
  }

  /** A take or a song runs on the tracks as they stand. */
  get trackLayoutLocked(): boolean {
    return isSongOrTakeBusy(this.#shell, this.#studio);
  }

  /** Does nothing while the layout is locked: a take may have begun behind the menu or its question. */
  changeLayout<A extends readonly unknown[]>(operation: Operation<A>, ...args: A): void {
    if (this.trackLayoutLocked) return;
    const before = this.#shell.state.mixer.channels;
    this.#shell.run(operation, ...args);
    const { mixer } = this.#shell.state;
    // Whoever was soloed and has gone comes back without, by Undo too: everybody else would fall silent.
    const gone = before.filter(({ id, solo }) => solo && !channelOf(mixer, id));
    for (const { id } of gone) this.#shell.run(updateAudioChannel, id, { solo: false });
    this.#studio.followChannels(before);
  }

  /** That of the whole selection, if the channel is one of several. `place` is where it was asked for. */
  mixerStripMenu(channel: AudioChannel, place: Element): ControlMenu {
    const ids = selectedTracks(this.#shell.state.mixer);
    if (!ids.includes(channel.id)) this.#shell.run(selectTracks, [channel.id]);
    else if (ids.length > 1) return this.#selectionMenu(ids);
    return this.#channelMenu(channel, place);
  }

  mixerSpaceMenu(): ControlMenu {
    const [locked, full] = [this.trackLayoutLocked, isFull(this.#shell.state.mixer)];
    const songTrack = (label: string, kind: 'instrument' | 'sequencer', name: string): MenuAction => ({
      label,
      disabled: locked || full,
      onSelect: () =>
        void this.#studio
          .addTrack(kind, name)
          .catch((problem) => this.#shell.say(sentenceOf(problem, 'The track could not be added'))),
    });
    return {
      label: 'Audio',
      actions: [
        this.#trackSets('Add Track Set…', { mode: 'add' }),
        this.#layout('Add a new track', full, addMixerTrack, 'track'),
        songTrack('Add an instrument track', 'instrument', 'Instrument'),
        songTrack('Add a drum sequencer', 'sequencer', 'Drum sequencer'),
        this.#layout('Add a bus', full, addMixerTrack, 'bus'),
        this.#layout('Add a send', full, addMixerTrack, 'send'),
        this.#layout('Add a new group master', full, addMixerTrack, 'group'),
        ...this.#undoDelete(),
      ],
    };
  }

  close(): void {}

  #selectionMenu(ids: readonly string[]): ControlMenu {
    const { mixer } = this.#shell.state;
    const ungroupable = isFull(mixer) || ids.some((id) => channelRole(mixer.routing, id) === 'group');
    const isAll = ids.length === mixer.channels.length;
    return {
      label: `${ids.length} selected channels`,
      detail: this.trackLayoutLocked ? 'Stop recording/playback before changing channel layout' : undefined,
      actions: [
        this.#layout('Create bus from selected channels', ungroupable, groupSelectedChannels, ids, 'bus'),
        this.#layout('Create group from selected channels', ungroupable, groupSelectedChannels, ids, 'group'),
        this.#trackSets('Save selected as Track Set…', { mode: 'save', ids }),
        this.#always('Mute selected channels', updateTracks, ids, { mute: true }),
        this.#always('Unmute selected channels', updateTracks, ids, { mute: false }),
        this.#always('Reset selected faders to 0 dB', updateTracks, ids, { fader: 1 }),
        this.#always('Center selected pans', updateTracks, ids, { pan: 0 }),
        this.#withPluginsOf(ids, {
          ...this.#layout('Delete selected channels', isAll, deleteSelectedChannels, ids),
          danger: true,
        }),
      ],
    };
  }

  #channelMenu({ id, name, mute, solo, separatorAfter }: AudioChannel, place: Element): ControlMenu {
    const { mixer } = this.#shell.state;
    const full = isFull(mixer);
    const separator = separatorAfter ? 'Remove separator after track' : 'Add separator after track';
    return {
      label: name,
      detail: this.trackLayoutLocked ? 'Stop & save the recording before duplicating or deleting tracks' : undefined,
      actions: [
        this.#always('Select track', selectAudioChannel, id),
        this.#layout('Add a track to the left', full, addMixerTrack, 'track', '', { id, side: 'left' }),
        this.#layout('Add a track to the right', full, addMixerTrack, 'track', '', { id, side: 'right' }),
        this.#layout(separator, false, updateAudioChannel, id, { separatorAfter: !separatorAfter }),
        { label: 'Rename track', onSelect: () => this.#rename(id, place) },
        this.#trackSets('Save as Track Set…', { mode: 'save', ids: [id] }),
        this.#withPluginsOf([id], {
          label: 'Duplicate track',
          disabled: full || this.trackLayoutLocked,
          onSelect: () => this.#duplicate(id),
        }),
        this.#always(mute ? 'Unmute track' : 'Mute track', updateAudioChannel, id, { mute: !mute }),
        this.#always(solo ? 'Unsolo track' : 'Solo track', updateAudioChannel, id, { solo: !solo }),
        this.#always('Reset fader to 0 dB', updateAudioChannel, id, { fader: 1 }),
        this.#always('Center pan', updateAudioChannel, id, { pan: 0 }),
        this.#withPluginsOf([id], {
          ...this.#layout('Delete track', mixer.channels.length === 1, deleteMixerTrack, id),
          danger: true,
        }),
        ...this.#undoDelete(),
      ],
    };
  }

  #duplicate(id: string): void {
    const before = this.#shell.state.mixer.channels;
    this.changeLayout(duplicateMixerTrack, id);
    const { channels, selectedChannelId } = this.#shell.state.mixer;
    try {
      if (channels !== before) this.#studio.duplicateTrack(id, selectedChannelId);
    } catch (problem) {
      this.#shell.say(`Could not duplicate the track's clips: ${sentenceOf(problem, 'Invalid song arrangement')}`);
    }
  }

  /** In the nearest field that is in sight: the recorder names the desk's tracks too, and keeps its views when hidden. */
  #rename(id: string, place: Element): void {
    this.#shell.run(selectAudioChannel, id);
    const selector = `input[data-track-name="${CSS.escape(id)}"]`;
    // The menu gives the focus back first.
    place.ownerDocument.defaultView?.requestAnimationFrame(() => {
      const fieldIn = (root: ParentNode) =>
        [...root.querySelectorAll<HTMLInputElement>(selector)].find((field) => field.checkVisibility());
      let within: Element | null = place;
      while (within && !fieldIn(within)) within = within.parentElement;
      const field = fieldIn(within ?? document);
      field?.focus();
      field?.select();
    });
  }

  /** A copy or an undo needs what was turned last. Of a plug-in that has died, the stored settings must do. */
  #withPluginsOf(ids: readonly string[], action: MenuAction): MenuAction {
    const running = ids.filter((id) => this.#plugins.processOf(id));
    const capture = () => Promise.allSettled(running.map((id) => this.#plugins.captureChain(id)));
    return running.length === 0 ? action : { ...action, onSelect: () => void capture().then(action.onSelect) };
  }

  #undoDelete(): readonly MenuAction[] {
    const { mixer } = this.#shell.state;
    // Ctrl+Z may have brought it back already.
    if (!mixer.deletedTrack || channelOf(mixer, mixer.deletedTrack.channel.id)) return [];
    return [this.#layout('Undo delete track', false, restoreDeletedTrack)];
  }

  #trackSets(label: string, wish: TrackSetWish): MenuAction {
    return { label, disabled: this.trackLayoutLocked, onSelect: () => this.trackSetWish.set(wish) };
  }

  #always<A extends readonly unknown[]>(label: string, operation: Operation<A>, ...args: A): MenuAction {
    return { label, onSelect: () => void this.#shell.run(operation, ...args) };
  }

  #layout<A extends readonly unknown[]>(
    label: string,
    barred: boolean,
    operation: Operation<A>,
    ...args: A
  ): MenuAction {
    return { label, disabled: barred || this.trackLayoutLocked, onSelect: () => this.changeLayout(operation, ...args) };
  }
}

export const trackMenus = (shell: Shell, _: unknown, engines: Engines) =>
  new TrackMenus(shell, engines.get(songStudio), engines.get(vst3Rack));
