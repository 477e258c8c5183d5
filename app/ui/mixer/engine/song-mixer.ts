import { Refusal } from '../../../shared/refusal.ts';
import type { Shell } from '../../shell/shell.ts';
import { instrumentNameOf } from '../../song/model/instruments.ts';
import type { ChannelInput } from '../model/channel.ts';
import { channelOf, isTakeActive } from '../model/mixer-state.ts';
import { channelRole } from '../model/routing.ts';
import { changeMixer } from '../operations/change-mixer.ts';
import { changeChannelInput } from './channel-inputs.ts';
import type { Mixer } from './mixer.ts';
import type { InstrumentChoice, SongStudio } from './song-studio.ts';

/** Seconds: at once to the ear, without a click. */
const MONITOR_RAMP = 0.005;

/** How a song reaches the mixer's tracks. */
export type SongMixer = {
  readonly context: AudioContext;
  target(trackId: string): AudioNode | undefined;
  /** What the desk calls the track. */
  nameOf(trackId: string): string;
  /** Lets the track's live input through, or not. */
  monitor(trackId: string, on: boolean): void;
  readonly click: AudioNode;
};

/** Starts the mixer where it must, and opens no microphone for it. */
export async function songMixer(shell: Shell, mixer: Mixer): Promise<SongMixer> {
  if (!mixer.graph) await mixer.startMixer(shell.state.mixer.inputDeviceId, { silent: true });
  // A track that was made a moment ago has its strip at once.
  mixer.reconcileMixerGraph();
  if (!mixer.graph) throw new Refusal('Mixer could not start');
  const { context, click } = mixer.graph;
  const strip = (trackId: string) => mixer.graph?.strips.get(trackId);
  return {
    context,
    click,
    target: (trackId) => strip(trackId)?.trim,
    nameOf: (trackId) => channelOf(shell.state.mixer, trackId)?.name ?? '',
    monitor: (trackId, on) =>
      void strip(trackId)?.liveInput.gain.setTargetAtTime(on ? 1 : 0, context.currentTime, MONITOR_RAMP),
  };
}

export function openSongInstrument(shell: Shell, trackId: string): void {
  shell.run(changeMixer, { songPanelOpen: true });
  // The panel listens once it is drawn.
  requestAnimationFrame(() => dispatchEvent(new CustomEvent('corvellan-open-song-instrument', { detail: trackId })));
}

export async function setTrackInstrument(
  shell: Shell,
  studio: Pick<SongStudio, 'changeTrackInstrument'>,
  trackId: string,
  choice: InstrumentChoice,
): Promise<void> {
  if (isTakeActive(shell.state.mixer)) throw new Refusal('Stop take playback/recording before adding an instrument');
  const selectedChannelId = await studio.changeTrackInstrument(trackId, choice);
  shell.run(changeMixer, { selectedChannelId });
  shell.say(`${choice.name} ready in Song arrangement`);
  openSongInstrument(shell, selectedChannelId);
}

export function trackInstrumentName(studio: Pick<SongStudio, 'tracks'>, trackId: string): string | undefined {
  const track = studio.tracks[trackId];
  return track && track.kind !== 'audio' ? instrumentNameOf(track) : undefined;
}

/** What a track's input selector shows and does. Buses, sends and groups have no input of their own. */
export function trackInputPatch(shell: Shell, mixer: Mixer, channelId: string) {
  const { channels, routing, inputDevices, hardwareInputs, take } = shell.state.mixer;
  const channel = channels.find(({ id }) => id === channelId);
  if (!channel || channelRole(routing, channelId) !== 'track') return undefined;
  return {
    channel,
    devices: inputDevices,
    guests: shell.state.streaming.guests,
    primaryInputs: hardwareInputs,
    disabled: take.recording,
    change: (fields: Partial<ChannelInput>) => changeChannelInput(shell, mixer, channelId, fields),
  };
}

/** Tracks may not be added, grouped or deleted meanwhile. */
export const isSongOrTakeBusy = (shell: Pick<Shell, 'state'>, studio: SongStudio): boolean =>
  studio.playsOrRecords || isTakeActive(shell.state.mixer);
