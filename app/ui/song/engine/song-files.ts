import { refuseUnless } from '../../../shared/refusal.ts';
import { type StarterSound, starterSoundPath } from '../../../shared/starter-pack.ts';
import type { Vst3Rack } from '../../effects/engine/vst3-rack.ts';
import { vst3Rack } from '../../mixer/engine/vst3-inserts.ts';
import { channelOf, effectsOf, type MixerState } from '../../mixer/model/mixer-state.ts';
import { captureStripPreset } from '../../mixer/model/strip-preset.ts';
import { download } from '../../shell/engine/download.ts';
import { randomUuid } from '../../shell/engine/moment.ts';
import type { Engine, EngineMaker } from '../../shell/engines.ts';
import type { Services } from '../../shell/services.ts';
import type { Shell } from '../../shell/shell.ts';
import { LONGEST_NAME, SHORTEST_BEATS, type SongArrangement } from '../model/arrangement.ts';
import { onChannels, packageFileName, type SongStrip } from '../model/song-package.ts';
import { seatSong, stepStrips } from '../operations/song-channels.ts';
import { type SongEngine, songEngine } from './song-engine.ts';
import { type SongTracks, songTracks } from './song-tracks.ts';
import { type StudioView, studioView } from './studio-view.ts';

const isAudioFile = ({ type, name }: File): boolean =>
  type.startsWith('audio/') || /\.(wav|mp3|flac|ogg|m4a|aac|aiff?)$/i.test(name);

type World = {
  readonly shell: Shell;
  readonly fetch: Services['fetch'];
  readonly engine: SongEngine;
  readonly tracks: SongTracks;
  readonly view: StudioView;
  readonly plugins: Vst3Rack;
};

/** A package took a song's place: the one of both that isn't there now, with its desk and that of the other. */
type Opening = { readonly away: SongArrangement; readonly desk: MixerState; readonly present: MixerState };

/** Audio files into the song, and the whole song into a package and back. */
export class SongFiles implements Engine {
  readonly #world: World;
  #openings: readonly Opening[] = [];
  readonly #stopFollowing: () => void;

  constructor(world: World) {
    this.#world = world;
    const { engine } = world;
    let { song } = engine;
    this.#stopFollowing = engine.subscribe(() => {
      if (engine.song === song) return;
      song = engine.song;
      this.#followHistory();
    });
  }

  /** Each on a new track, at the cursor. */
  async importAudioFiles(files: readonly File[]): Promise<void> {
    const { engine, tracks } = this.#world;
    const context = await tracks.bind();
    for (const file of files) {
      refuseUnless(isAudioFile(file), 'Drop an audio file such as WAV, MP3 or FLAC');
      const { id: asset, name, seconds } = await engine.assets.import(context, file);
      const length = Math.max(SHORTEST_BEATS, (seconds * engine.song.tempo) / 60);
      tracks.addSongTrack('audio', file.name.replace(/\.[^.]*$/, '').slice(0, 100), { name, asset, length });
    }
  }

  async importStarterSound(sound: StarterSound): Promise<void> {
    const { fetch } = this.#world;
    const response = await fetch(starterSoundPath(sound)).catch(() => undefined);
    refuseUnless(response?.ok === true, 'Sample unavailable');
    await this.importAudioFiles([new File([await response.blob()], `${sound}.wav`, { type: 'audio/wav' })]);
  }

  async saveSongPackage(): Promise<void> {
    const { engine, plugins } = this.#world;
    const song = await engine.capture();
    for (const id of Object.keys(song.tracks)) {
      // Effects that have died keep the settings that are stored: a save must still work.
      await plugins.captureChain(id).catch((problem) => plugins.troubleOf(id) || Promise.reject(problem));
    }
    const file = await engine.assets.writePackage(song, this.#captureStrips(Object.keys(song.tracks)));
    download(file, packageFileName(song));
    // Beside an older file of that name, the browser gives it another.
    engine.tell(`${song.name || 'The song'} goes to your Downloads folder, as a new file`);
  }

  /** A package that is damaged, or has no room on the mixer, changes nothing. */
  async openSongPackage(file: File): Promise<void> {
    const { shell, engine, view } = this.#world;
    const { song, strips } = await engine.assets.readPackage(file);
    refuseUnless(!engine.recording && !shell.state.mixer.take.recording, 'Stop recording before replacing the song');
    const channelIds = new Map<string, string>();
    const [replaced, before] = [engine.song, shell.state.mixer];
    const known = [replaced, ...engine.history.others.toReversed()];
    shell.run(seatSong, song, strips, known, (track, channel) => void channelIds.set(track, channel));
    const opening = { away: replaced, desk: before, present: shell.state.mixer };
    engine.restore(onChannels(song, channelIds));
    this.#openings = [...this.#openings, opening];
    view.change({ track: Object.keys(engine.song.tracks)[0], clip: undefined });
    engine.tell(`${file.name} opened`);
  }

  close(): void {
    this.#stopFollowing();
  }

  /** Undo has brought back the song before a package, or Redo the package's: its strips go and come with it. */
  #followHistory(): void {
    const { shell, engine } = this.#world;
    const { songLeft } = engine.history;
    if (!songLeft) return;
    this.#openings = this.#openings.map((opening) => {
      const { away, desk, present } = opening;
      if (engine.song !== away) return opening;
      shell.run(stepStrips, present, desk);
      return { away: songLeft, desk: present, present: desk };
    });
  }

  #captureStrips(ids: readonly string[]): readonly SongStrip[] {
    const { mixer } = this.#world.shell.state;
    return ids.flatMap((id) => {
      const channel = channelOf(mixer, id);
      if (!channel) return [];
      const name = channel.name.slice(0, LONGEST_NAME);
      // A channel may have no name; a preset must.
      const preset = captureStripPreset(randomUuid(), name.trim() || 'Track', channel, effectsOf(mixer, id));
      return { id, name, mode: channel.mode, preset };
    });
  }
}

export const songFiles: EngineMaker<SongFiles> = (shell, { fetch }, engines) =>
  new SongFiles({
    shell,
    fetch,
    engine: engines.get(songEngine),
    tracks: engines.get(songTracks),
    view: engines.get(studioView),
    plugins: engines.get(vst3Rack),
  });
