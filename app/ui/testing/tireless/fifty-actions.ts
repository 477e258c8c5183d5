/*
 * Sets up a mixer with two groups of singers: a band that the actions work on, and a choir with
 * one guest that should sound the same throughout. Opening it yields a listener that measures each
 * bystander's pitch in three mixes. A caller takes a steady reading, performs actions from the
 * list, and asks the listener what has changed since. The page is shared by all of it, and the
 * order in which the strips, the scene and the snapshot come about decides what a later recall
 * knows of.
 */
import { until, wait } from '../../../shared/waiting.ts';
import { recallAudioScene } from '../../mixer/engine/channel-inputs.ts';
import { trackMenus } from '../../mixer/engine/track-menus.ts';
import { defaultAudioChannel } from '../../mixer/model/channel.ts';
import { defaultAudioMaster } from '../../mixer/model/master.ts';
import { emptyRouting } from '../../mixer/model/routing.ts';
import { captureStripPreset } from '../../mixer/model/strip-preset.ts';
import { changeMixer } from '../../mixer/operations/change-mixer.ts';
import { updateAudioChannel } from '../../mixer/operations/channels.ts';
import { saveAudioScene } from '../../mixer/operations/scenes.ts';
import { deleteMixerTrack, groupSelectedChannels } from '../../mixer/operations/tracks.ts';
import { globalSnapshotsPanel } from '../../shell/engine/global-snapshots-panel.ts';
import { workspaceUndo } from '../../shell/engine/workspace-undo.ts';
import { songFiles } from '../../song/engine/song-files.ts';
import { defaultSongArrangement, defaultSongTrack } from '../../song/model/arrangement.ts';
import { guestHost } from '../../streaming/engine/guests/guest-host.ts';
import { streamAudio } from '../../streaming/engine/stream-audio.ts';
import { MixEar } from './mix-ear.ts';
import type { Action, Pick } from './operator.ts';
import { type Page, pitchOf } from './page.ts';
import { guests } from './visitors.ts';

const plain = defaultAudioChannel(0);
/** Open, on MON, and with nothing that one voice could press down in another. */
const voice = { fader: 0.5, monitor: true, compressor: { ...plain.compressor, bypass: true } };

/**
 * ['Keys', 'radio', 1] at index 2 becomes the third channel on 'device:radio', input 1. A seat at
 * the desk gets 'primary' instead.
 */
const strip = ([name, device, inputIndex]: Seat, index: number) => {
  const inputSource = device === 'desk' ? 'primary' : `device:${device}`;
  return defaultAudioChannel(index, { ...voice, name, inputSource, inputIndex });
};

type Seat = readonly [name: string, device: string, inputIndex: number];
/** Everything is done to them. */
const band: readonly Seat[] = [
  ['Drums', 'desk', 0],
  ['Bass', 'radio', 0],
  ['Keys', 'radio', 1],
];
/** Nobody ever means them. */
const choir: readonly Seat[] = [
  ['Pastor', 'desk', 1],
  ['Alto', 'choir', 0],
  ['Tenor', 'choir', 1],
];
/**
 * The band has to come first: slices at band.length tell the two groups apart, and a strip's index
 * decides its channel. The pastor is at index 3, the fourth channel.
 */
const strips = [...band, ...choir].map(strip);

/** A desk on which the band has a scene, and everybody sings. */
export async function openChoir({ shell, engines, mixer, service, replug }: Page): Promise<Choir> {
  await replug('choir');
  const { compressor, limiter } = defaultAudioMaster;
  // Only the band is on the desk while the scene and the snapshot are saved. The choir comes
  // afterwards, so neither has an entry for it, and recalling one tests what happens to strips
  // that it doesn't know.
  shell.run(changeMixer, {
    channels: strips.slice(0, band.length),
    routing: emptyRouting(),
    ...{ chains: {}, eqBypass: {}, scenes: [] },
    master: {
      ...{ ...defaultAudioMaster, fader: 1 },
      ...{ compressor: { ...compressor, bypass: true }, limiter: { ...limiter, enabled: false } },
    },
  });
  shell.run(saveAudioScene);
  await engines.get(globalSnapshotsPanel).save('Before the choir');
  // Replaces the list of channels as a whole; the band's three strips are in it again, in the same
  // places.
  shell.run(changeMixer, { channels: strips });

  const host = engines.get(guestHost);
  await host.createRoom();
  const ann = service.arrive('Ann');
  await host.previewGuest(ann);
  // The guest reaches the state some time after the preview was asked for, and putting Ann on air
  // before that would find nobody.
  await until({ restMs: 50 }, () => shell.state.streaming.guests.length > 0);
  await host.toggleGuestLive(ann);
  const seat = shell.state.mixer.channels.find(({ inputSource }) => inputSource === `guest:${ann.id}`);
  // Her strip is made by the program with its own settings. It gets the same open fader and
  // bypassed compressor as the others, so that nobody's level depends on another voice.
  if (seat) shell.run(updateAudioChannel, seat.id, voice);

  // What brought them here is no step of theirs.
  engines.get(workspaceUndo).forgetAll();

  const audio = engines.get(streamAudio);
  // The stream's audio has to exist before an ear can be put to its gain below.
  await audio.ensureStreamAudio();
  const { graph } = mixer;
  if (!graph) throw new Error('The mixer does not run');
  const ears = {
    master: new MixEar(graph.desk.master.output),
    stream: new MixEar(audio.ensureStreamAudioProcessor().gain),
    headphones: new MixEar(graph.desk.monitorSum),
  };
  // The rest of a seat is its device and input, so the pastor's pitch is pitchOf('desk', 1). Each
  // voice has to have a pitch of its own, or the ears could not tell it from the band.
  return new Choir(ears, {
    ...Object.fromEntries(choir.map(([name, ...input]) => [name, pitchOf(...input)])),
    Ann: pitchOf('0'),
  });
}

/** Those whom nobody means, as they are heard in each mix. */
class Choir {
  readonly #ears: Readonly<Record<string, MixEar>>;
  readonly #pitches: Readonly<Record<string, number>>;

  constructor(ears: Readonly<Record<string, MixEar>>, pitches: Readonly<Record<string, number>>) {
    this.#ears = ears;
    this.#pitches = pitches;
  }

  /**
   * Keys read like 'Pastor at stream', twelve in all: four voices in three mixes. Pitches and
   * names come from the same object in the same order, so the place of a level finds its name.
   */
  levels(): ReadonlyMap<string, number> {
    const heard = Object.entries(this.#ears).flatMap(([mix, ear]) => {
      const levels = ear.listen(Object.values(this.#pitches));
      return Object.keys(this.#pitches).map((name, place) => [`${name} at ${mix}`, levels[place] ?? 0] as const);
    });
    return new Map(heard);
  }

  /** Who is more than 0.2 dB louder or softer than then. */
  changes(then: ReadonlyMap<string, number>): readonly string[] {
    const now = this.levels();
    // Goes by the names in the earlier reading. From -20.0 to -20.3 dB is told, to -20.1 is not.
    return [...then]
      .filter(([name, level]) => Math.abs((now.get(name) ?? 0) - level) > 0.2)
      .map(([name, level]) => `${name}: ${level.toFixed(1)} dB, then ${now.get(name)?.toFixed(1)}`);
  }

  /** Once nothing fades any more. */
  async steady(): Promise<ReadonlyMap<string, number>> {
    // Each round takes a fresh reading and compares it with one 700 ms later, so a fade delays the
    // answer until it moves no more than 0.2 dB in that time. There is no limit: while something
    // keeps changing, this goes on waiting.
    for (let before = this.levels(); ; before = this.levels()) {
      await wait(700);
      if (this.changes(before).length === 0) return before;
    }
  }
}

/**
 * A song whose only track bears the id of the pastor's channel but carries a preset named Drums.
 * Opening that matched strips by id alone would lay this preset over a voice that must not change.
 */
const songOfAnotherChurch = (): File => {
  // Every mixer has such a channel: here it is the pastor's.
  const id = 'audio-channel-4';
  const preset = captureStripPreset(
    '00000000-0000-0000-0000-000000000002',
    'Drums',
    { ...plain, gain: 0 },
    {
      ...{ builtin: [], vst: [], eqBypass: false },
    },
  );
  const song = { ...defaultSongArrangement(), tracks: { [id]: defaultSongTrack('audio') } };
  const packed = {
    format: 'corvellan-song',
    version: 1,
    song,
    assets: [],
    strips: [{ id, name: 'Pastor', mode: 'mono', preset }],
  };
  return new File([JSON.stringify(packed)], 'Drums.corvellan-song');
};

/**
 * The choice is made when the step runs, not when it is prepared, so it falls within the action
 * itself.
 */
const act = (name: string, does: (pick: Pick) => unknown): Action => ({ name, prepare: (pick) => () => does(pick) });

/** What happens to the band, to other guests, and by the way. */
export function actionsAmongOthers(page: Page): readonly Action[] {
  const { shell, engines, service } = page;
  const [snapshots, menus] = [engines.get(globalSnapshotsPanel), engines.get(trackMenus)];
  // Read once, when the list is made. Strips and scenes that a step adds or deletes show only in a
  // list asked for afterwards.
  const { channels, scenes } = shell.state.mixer;
  // Leaves out the choir by id and guests by their input. The band stays, and so does whatever
  // strip came later, such as a new bus.
  const isOthers = ({ id, inputSource }: (typeof channels)[number]) =>
    !strips.slice(band.length).some((one) => one.id === id) && !inputSource.startsWith('guest:');
  const others = channels.filter(isOthers).map(({ id }) => id);
  const later = {
    // The first guest is one of those whom nobody means.
    members: service.members.slice(1),
    absent: service.absent,
    // Wrapped, because the method needs the service as its `this`.
    arrive: (name: string) => service.arrive(name),
  };
  return [
    act('a scene is recalled', (pick) => recallAudioScene(shell, page.mixer, pick(scenes))),
    act('a snapshot is saved, and one recalled', async (pick) => {
      await snapshots.save('');
      await snapshots.recall(pick(snapshots.state.snapshots).id);
    }),
    act('a bus or group is made', (pick) =>
      menus.changeLayout(groupSelectedChannels, [pick(others)], pick(['bus', 'group'] as const)),
    ),
    act('a strip is deleted', (pick) => menus.changeLayout(deleteMixerTrack, pick(others))),
    act('a device is pulled or plugged', () => page.replug('radio')),
    act('a song is opened', () => engines.get(songFiles).openSongPackage(songOfAnotherChurch())),
    act('Undo', () => engines.get(workspaceUndo).undo()),
    act('Redo', () => engines.get(workspaceUndo).undo(true)),
    ...guests(engines, later),
  ];
}
