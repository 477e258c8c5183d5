import type { CaptureTap } from '../../../shared/multitrack.ts';
import { refuseUnless } from '../../../shared/refusal.ts';
import type { RecordingTrack } from '../../../shared/take-manifest.ts';
import type { Shell } from '../../shell/shell.ts';
import { type AudioChannel, openInputs, widthOf } from '../model/channel.ts';
import { guestOfSource } from '../model/devices.ts';
import { channelOf } from '../model/mixer-state.ts';
import { channelRole } from '../model/routing.ts';
import { changeMixer } from '../operations/change-mixer.ts';
import { patchChannelInputs } from './channel-inputs.ts';
import type { MixerEngine } from './mixer-engine.ts';

/** `latency`: seconds by which the node is behind the live input. */
export type TakeTrackSource = RecordingTrack & { readonly node: AudioNode; readonly latency: number };

export type TakePlaybackTarget = { readonly id: string; readonly node: AudioNode };

/**
 * Where to record each track: before all that its strip does to it, or after. `unheard`: the names of those whose input
 * isn't open, or switched off by ARM; of the master, whoever else belongs to its mix.
 */
export async function prepareTrackRecording(
  shell: Shell,
  mixer: MixerEngine,
  trackIds: readonly string[],
  tap: CaptureTap,
): Promise<{
  readonly context: AudioContext;
  readonly tracks: readonly TakeTrackSource[];
  readonly unheard: readonly string[];
}> {
  if (trackIds.some((id) => channelOf(shell.state.mixer, id)?.inputSource === 'primary')) {
    refuseUnless(!mixer.inputs.isStopped, 'The main sound input is closed. Press Reconnect Input, then record.');
    refuseUnless(await mixer.ensureMixer(), 'Selected recording input could not start');
  } else await mixer.startMixer('', { silent: true });
  mixer.reconcileMixerGraph();
  const { graph } = mixer;
  refuseUnless(graph !== undefined, 'Start a working audio input before recording');
  const live = shell.state.mixer.channels.filter(({ id }) => trackIds.includes(id));
  if (!mixer.inputs.isStopped) for (const { id } of live) mixer.inputs.openChannel(id);
  await patchChannelInputs(shell, mixer, live);
  mixer.lookAtInputs();
  const standings = mixer.inputs.standings.get().channels;
  const isOff = ({ id, armed }: AudioChannel) => !armed && channelRole(shell.state.mixer.routing, id) === 'track';
  const unheard = live
    .filter((channel) => isOff(channel) || (standings[channel.id] ?? 'open') !== 'open')
    .map(({ name }) => name);
  refuseUnless(unheard.length < trackIds.length, `No sound to record: the input of ${unheard.join(', ')} isn’t open`);
  // A song or a guest may be all that is wanted: the mix is recorded as it is.
  const isMissed = (channel: AudioChannel) =>
    !live.includes(channel) &&
    openInputs(channel).length > 0 &&
    channelRole(shell.state.mixer.routing, channel.id) === 'track' &&
    guestOfSource(channel.inputSource) === undefined &&
    standings[channel.id] !== 'open';
  if (trackIds.includes('master')) {
    unheard.push(...shell.state.mixer.channels.filter(isMissed).map(({ name }) => name));
  }
  const { master, routing } = graph.desk;

  const sourceOf = (id: string): TakeTrackSource => {
    if (id === 'master') {
      const track = { id, name: 'Master Mix', channels: 2 };
      return tap === 'raw'
        ? { ...track, node: master.input, latency: routing.masterLatency }
        : { ...track, node: master.output, latency: routing.masterLatency + master.latency };
    }
    const [channel, strip] = [channelOf(shell.state.mixer, id), graph.strips.get(id)];
    refuseUnless(channel !== undefined && strip !== undefined, 'Recording track unavailable');
    const role = channelRole(shell.state.mixer.routing, id);
    const track = { id, name: channel.name, role, channels: widthOf(channel) };
    if (tap === 'processed') return { ...track, node: strip.fader, latency: routing.outputLatencies.get(id) ?? 0 };
    // A track's own input waits for its receives only after the patch.
    if (role === 'track') return { ...track, node: strip.patch, latency: 0 };
    return { ...track, node: strip.trim, latency: routing.inputLatencies.get(id) ?? 0 };
  };
  return { context: graph.context, tracks: trackIds.map(sourceOf), unheard };
}

/**
 * Where the take's source tracks play into; their live inputs are off until `restore`. With a `trackId` only that track
 * plays, and every live input is off.
 */
export async function prepareTakePlayback(
  shell: Shell,
  mixer: MixerEngine,
  take: { readonly tracks: readonly RecordingTrack[] },
  trackId?: string,
) {
  await mixer.startMixer('', { silent: true });
  mixer.reconcileMixerGraph();
  const { graph } = mixer;
  refuseUnless(graph !== undefined, 'Start the mixer before playback');
  const { routing, channels } = shell.state.mixer;
  const alone = trackId !== undefined;
  const plays = ({ id, role = channelRole(routing, id) }: RecordingTrack) =>
    alone ? id === trackId : id !== 'master' && role === 'track';

  const targets = take.tracks.filter(plays).map(({ id, name, channels: width }): TakePlaybackTarget => {
    if (id === 'master') return { id, node: graph.desk.master.input };
    const [channel, strip] = [channelOf(shell.state.mixer, id), graph.strips.get(id)];
    refuseUnless(channel !== undefined && strip !== undefined, `Recorded track ${name} is missing from this mixer`);
    refuseUnless(
      alone || channelRole(routing, id) === 'track',
      `Recorded source ${name} is now a bus/group/send; restore its track role before playback`,
    );
    refuseUnless(widthOf(channel) === width, `Track width changed: ${name}`);
    return { id, node: strip.trim };
  });
  refuseUnless(
    targets.length > 0,
    'This take contains only printed buses/master. Choose a take containing source tracks.',
  );

  const ids = (alone ? channels : targets).map(({ id }) => id);
  const playOn = async (playbackIds: readonly string[]): Promise<void> => {
    shell.run(changeMixer, { take: { ...shell.state.mixer.take, playbackIds } });
    const concerned = shell.state.mixer.channels.filter(({ id }) => ids.includes(id));
    await patchChannelInputs(shell, mixer, concerned);
  };
  await playOn(ids);
  return { context: graph.context, targets, restore: () => playOn([]) };
}
