import { Endings } from '../../../shared/endings.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import { changeChannelInput } from '../../mixer/engine/channel-inputs.ts';
import { mixerEngine } from '../../mixer/engine/mixer.ts';
import type { MixerEngine } from '../../mixer/engine/mixer-engine.ts';
import { songMixer } from '../../mixer/engine/song-mixer.ts';
import type { InstrumentChoice, SongStudio } from '../../mixer/engine/song-studio.ts';
import { type AudioChannel, type ChannelInput, inputOf } from '../../mixer/model/channel.ts';
import { channelOf } from '../../mixer/model/mixer-state.ts';
import { addChannel, addInstrumentTrack } from '../../mixer/operations/tracks.ts';
import { randomUuid } from '../../shell/engine/moment.ts';
import { type SnapshotRegistry, snapshotRegistry } from '../../shell/engine/snapshot-registry.ts';
import { type WorkspaceUndo, workspaceUndo } from '../../shell/engine/workspace-undo.ts';
import type { Engine, EngineMaker } from '../../shell/engines.ts';
import type { Shell } from '../../shell/shell.ts';
import type { State } from '../../state.ts';
import { defaultSongTrack, type SongClip, type SongTrack, snapToGrid } from '../model/arrangement.ts';
import { isInstrumentId } from '../model/instruments.ts';
import {
  addClip,
  duplicateTrack,
  emptyClipName,
  patchSongTrack,
  type RemovedTrack,
  removeTracks,
  returnTracks,
} from '../model/song-edits.ts';
import { type SongEngine, songEngine } from './song-engine.ts';
import { type StudioView, studioView } from './studio-view.ts';

const EDITOR_MS = 3000;

type World = {
  readonly engine: SongEngine;
  readonly mixer: MixerEngine;
  readonly view: StudioView;
  readonly undo: Pick<WorkspaceUndo, 'amend'>;
  readonly snapshots: Pick<SnapshotRegistry, 'settled'>;
};

/** Keeps the song's tracks and the mixer's channels in step: each track is a channel. */
export class SongTracks implements SongStudio, Engine {
  readonly subscribe: SongStudio['subscribe'];
  readonly #shell: Shell;
  readonly #engine: SongEngine;
  readonly #mixer: MixerEngine;
  readonly #view: StudioView;
  readonly #undo: World['undo'];
  readonly #snapshots: World['snapshots'];
  readonly #endings: Endings;
  /** What went with its channel, in case the mixer takes that back. */
  readonly #shelved = new Map<string, RemovedTrack>();
  /** Of tracks whose channel has gone by itself: as it was last. */
  readonly #lostChannels = new Map<string, AudioChannel>();
  /** Of each track whose type was changed: whether it was an audio track last, and the input that it had then. */
  readonly #ownInputs = new Map<string, { readonly isAudio: boolean; readonly input: ChannelInput }>();
  #seated: SongStudio['tracks'] | undefined;
  #watchingEditors: ReturnType<typeof setInterval> | undefined;
  /** The song could be heard when the mixer stopped. */
  #waitsForMixer = false;

  constructor(shell: Shell, { engine, mixer, view, undo, snapshots }: World) {
    this.#shell = shell;
    this.#engine = engine;
    this.#mixer = mixer;
    this.#view = view;
    this.#undo = undo;
    this.#snapshots = snapshots;
    this.subscribe = engine.subscribe;
    this.#endings = new Endings([
      mixer.beforeStop(() => engine.capture()),
      mixer.revision.subscribe(() => this.#followMixer()),
      shell.watch(
        (state) => state.mixer.channels,
        (channels, before) => {
          const isGone = ({ id }: AudioChannel, place: number) =>
            this.tracks[id] && channels[place]?.id !== id && !channels.some((one) => one.id === id);
          const gone = before.filter(isGone);
          for (const channel of gone) this.#lostChannels.set(channel.id, channel);
          if (gone.length > 0) void this.#seatTracks();
        },
      ),
      engine.subscribe(() => {
        if (this.#seated === this.tracks) return;
        this.#followKinds();
        void this.#seatTracks();
      }),
    ]);
  }

  get tracks(): SongStudio['tracks'] {
    return this.#engine.song.tracks;
  }

  get playsOrRecords(): boolean {
    return this.#engine.playsOrRecords;
  }

  /** Starts the mixer where it must. */
  async bind(): Promise<AudioContext> {
    const mixer = await songMixer(this.#shell, this.#mixer);
    await this.#engine.bind(mixer);
    return mixer.context;
  }

  /** Afterwards every track can sound. */
  async prepareStudioEngine(): Promise<void> {
    await this.bind();
    await this.#engine.prepare();
  }

  /** For a keyboard that is played before anybody has opened the studio. A mixer that was stopped by hand stays so. */
  wake(): void {
    if (!this.#mixer.inputs.isStopped) this.prepareStudioEngine().catch(this.#view.report);
  }

  async addTrack(kind: SongTrack['kind'], name: string): Promise<void> {
    this.addSongTrack(kind, name, kind === 'audio' ? undefined : { name: emptyClipName(kind) });
  }

  /** With a channel of its own, and its first clip at the cursor. Both are selected. */
  addSongTrack(kind: SongTrack['kind'], name: string, first?: Pick<SongClip, 'name'> & Partial<SongClip>): void {
    const track = this.#createChannel(name);
    const start = snapToGrid(this.#engine.position, this.#view.get().grid);
    const clip = first && { id: randomUuid(), track, start, ...first };
    this.#engine.edit(patchSongTrack(track, defaultSongTrack(kind)));
    if (clip) this.#engine.edit(addClip(clip));
    this.#view.change({ track, clip: clip?.id, wanted: kind === 'audio' ? 'arrangement' : 'note-editor' });
  }

  async setKind(id: string, kind: SongTrack['kind']): Promise<void> {
    if (kind !== 'audio') await this.bind();
    const channel = channelOf(this.#shell.state.mixer, id);
    if (channel && !this.#ownInputs.has(id)) {
      this.#ownInputs.set(id, { isAudio: this.#isAudio(id), input: inputOf(channel) });
    }
    this.#engine.edit(patchSongTrack(id, kind === 'sequencer' ? { kind, instrument: 'drums' } : { kind }));
  }

  async changeTrackInstrument(trackId: string, { name, instrument, plugin }: InstrumentChoice): Promise<string> {
    const engine = this.#engine;
    refuseUnless(!engine.playsOrRecords, 'Stop song playback and recording before changing its instrument');
    refuseUnless(plugin ? plugin.instrument === true : isInstrumentId(instrument), 'Choose a supported instrument');
    await engine.capture();
    const present = engine.song.tracks[trackId];
    const track = present && present.kind !== 'audio' ? trackId : this.#createChannel(name);
    const sound = { kind: 'instrument', plugin, voice: undefined, ...(instrument && { instrument }) } as const;
    engine.edit((before, newId) => {
      const song = patchSongTrack(track, sound)(before, newId);
      if (song.clips.some((clip) => clip.track === track && !clip.asset)) return song;
      return addClip({ id: newId(), track, name: 'MIDI clip', start: engine.position })(song, newId);
    });
    return track;
  }

  followChannels(before: readonly Pick<AudioChannel, 'id'>[]): void {
    const { tracks, clips } = this.#engine.song;
    const known = new Set(before.map(({ id }) => id));
    const present = new Set(this.#shell.state.mixer.channels.map(({ id }) => id));
    const gone = [...known].filter((id) => !present.has(id));
    for (const id of gone) {
      const track = tracks[id];
      if (track) this.#shelved.set(id, { track, clips: clips.filter((clip) => clip.track === id) });
    }
    const back = [...this.#shelved].filter(([id]) => present.has(id) && !known.has(id) && !tracks[id]);
    this.#engine.edit((song, newId) => returnTracks(back)(removeTracks(gone)(song, newId), newId));
  }

  duplicateTrack(sourceId: string, copyId: string): void {
    this.#engine.edit(duplicateTrack(sourceId, copyId));
  }

  /** A plug-in doesn't tell what is turned in its window: from now on it is asked, so that the autosave has it. */
  async openInstrument(id: string): Promise<void> {
    const engine = this.#engine;
    await this.prepareStudioEngine();
    await engine.native.get(id)?.editor();
    // One that has died says so by itself.
    this.#watchingEditors ??= setInterval(() => engine.playsOrRecords || engine.capture().catch(() => {}), EDITOR_MS);
  }

  close(): void {
    clearInterval(this.#watchingEditors);
    this.#endings.end();
  }

  /** A stopped mixer has no clock: the song would stand there as playing. A new one lets keyboards be heard again. */
  #followMixer(): void {
    const [context, bound] = [this.#mixer.graph?.context, this.#engine.context];
    if (context === bound) return;
    this.#waitsForMixer ||= bound !== undefined;
    this.#engine.unbind();
    if (!context || !this.#waitsForMixer) return;
    this.#waitsForMixer = false;
    this.prepareStudioEngine().catch(this.#view.report);
  }

  /** A channel of which the song knows nothing yet is one. */
  #isAudio(id: string): boolean {
    return (this.tracks[id]?.kind ?? 'audio') === 'audio';
  }

  /** An instrument has no microphone. Undo, or the type "Audio", gives the track its own back. */
  #followKinds(): void {
    // Another song has come, whose tracks only stand on the same channels. It opens no microphone.
    if (this.#engine.history.isNew) {
      this.#ownInputs.clear();
      for (const [id, channel] of this.#lostChannels) this.#lostChannels.set(id, { ...channel, inputSource: 'none' });
    }
    for (const [id, { isAudio: wasAudio, input }] of this.#ownInputs) {
      const [channel, isAudio] = [channelOf(this.#shell.state.mixer, id), this.#isAudio(id)];
      if (!channel || isAudio === wasAudio) continue;
      this.#ownInputs.set(id, { isAudio, input: isAudio ? input : inputOf(channel) });
      if (!isAudio) void changeChannelInput(this.#shell, this.#mixer, id, { inputSource: 'none', armed: true });
      else if (channel.inputSource === 'none') void changeChannelInput(this.#shell, this.#mixer, id, input);
    }
  }

  /** A recalled scene, another account's desk or an undo can leave a track without its channel: it gets one again. */
  async #seatTracks(): Promise<void> {
    this.#seated = this.tracks;
    // A hand that deletes a channel takes the track along a moment later.
    await this.#snapshots.settled();
    const { tracks, clips } = this.#engine.song;
    const lost = Object.entries(tracks).filter(([id]) => !channelOf(this.#shell.state.mixer, id));
    if (lost.length === 0) return;
    const channels = lost.map(([id, { kind }]) => {
      const name = clips.find(({ track }) => track === id)?.name ?? `Song ${kind}`;
      return { name, ...this.#lostChannels.get(id), id, solo: false };
    });
    this.#undo.amend((before, moment) => {
      const add = (state: State, channel: (typeof channels)[number]) =>
        addChannel(state, moment, channel).state ?? state;
      return { state: channels.reduce(add, before) };
    });
    const names = channels.map(({ name }) => name).join(', ');
    this.#shell.say(`${names}: the song’s track had lost its channel, and has a new one`);
  }

  #createChannel(name: string): string {
    this.#shell.run(addInstrumentTrack, name);
    return this.#shell.state.mixer.selectedChannelId;
  }
}

export const songTracks: EngineMaker<SongTracks> = (shell, _, engines) =>
  new SongTracks(shell, {
    engine: engines.get(songEngine),
    mixer: engines.get(mixerEngine),
    view: engines.get(studioView),
    undo: engines.get(workspaceUndo),
    snapshots: engines.get(snapshotRegistry),
  });
