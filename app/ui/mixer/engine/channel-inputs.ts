import { sentenceOf } from '../../shell/engine/sentence-of.ts';
import type { Shell } from '../../shell/shell.ts';
import { type AudioChannel, type ChannelInput, inputOf } from '../model/channel.ts';
import { type DeviceNews, warning } from '../model/device-news.ts';
import { type AudioScene, channelOf, keepingRecorded } from '../model/mixer-state.ts';
import { changeMixer } from '../operations/change-mixer.ts';
import { takeChannelInput } from '../operations/channels.ts';
import { guestStrips } from '../operations/recall.ts';
import { takeAudioScene } from '../operations/scenes.ts';
import type { Mixer } from './mixer.ts';

/** Of each production: the failure that is the mixer's newest word, and the word before it. */
const failures = new WeakMap<Shell, { readonly status: DeviceNews; readonly before: DeviceNews }>();

function tellFailure(shell: Shell, reason: string): void {
  const { status: last } = shell.state.mixer;
  const earlier = failures.get(shell);
  shell.run(changeMixer, { status: warning(`Input change failed: ${reason} / previous input kept`) });
  failures.set(shell, { status: shell.state.mixer.status, before: earlier?.status === last ? earlier.before : last });
}

/** A change has gone well: that one before it failed is no news any more. */
export function settleInputFailure(shell: Shell): void {
  const failure = failures.get(shell);
  if (failure?.status === shell.state.mixer.status) shell.run(changeMixer, { status: failure.before });
  failures.delete(shell);
}

/**
 * Connects the channel's input, if the mixer runs. Fails when its device isn't there; the previous one stays. `unheard`:
 * the device is only opened.
 */
export async function patchChannelInput(
  shell: Shell,
  { graph }: Mixer,
  channel: AudioChannel,
  unheard = false,
): Promise<void> {
  const strip = graph?.strips.get(channel.id);
  if (!graph || !strip) return;
  // The live input would sound on top of the take.
  const playsTake = shell.state.mixer.take.playbackIds.includes(channel.id);
  const wanted = playsTake ? { ...channel, armed: false } : channel;
  try {
    await (unheard ? graph.router.ready(wanted) : graph.router.patch(wanted, strip.patch));
  } catch (problem) {
    tellFailure(shell, sentenceOf(problem, 'Device unavailable'));
    throw problem;
  }
}

/** Patches all at once. Answers with those whose input could not be connected. */
export async function patchChannelInputs(
  shell: Shell,
  mixer: Mixer,
  channels: readonly AudioChannel[],
  unheard = false,
): Promise<readonly AudioChannel[]> {
  const results = await Promise.allSettled(
    channels.map((channel) => patchChannelInput(shell, mixer, channel, unheard)),
  );
  return channels.filter((_, index) => results[index]?.status === 'rejected');
}

/** Shows the choice at once, and takes it back if it can't be connected. */
export async function changeChannelInput(
  shell: Shell,
  mixer: Mixer,
  id: string,
  fields: Partial<ChannelInput>,
): Promise<void> {
  const channel = channelOf(shell.state.mixer, id);
  if (!channel) return;
  const before = inputOf(channel);
  shell.run(takeChannelInput, id, before, { ...before, ...fields });
  // Of a recorded strip, the width has stayed.
  const changed = channelOf(shell.state.mixer, id) ?? channel;
  mixer.inputs.openChannel(id);
  await patchChannelInput(shell, mixer, changed).then(
    () => settleInputFailure(shell),
    () => shell.run(takeChannelInput, id, inputOf(changed), before),
  );
}

/** The scene that each production was last asked for. */
const recalls = new WeakMap<Shell, object>();

/**
 * A missing device never stops a recall. One that waited for a slow device gives way to a later one. Until all of them are
 * there, nobody's input changes: it would be heard by the mutes and faders of before.
 */
export async function recallAudioScene(shell: Shell, mixer: Mixer, scene: AudioScene): Promise<void> {
  const recall = {};
  recalls.set(shell, recall);
  const guests = guestStrips(shell.state).map(({ id }) => id);
  const wanted = keepingRecorded(shell.state.mixer, scene.channels);
  const unavailable = await patchChannelInputs(
    shell,
    mixer,
    wanted.filter(({ id }) => !guests.includes(id)),
    true,
  );
  if (recalls.get(shell) !== recall) return;
  if (unavailable.length === 0) settleInputFailure(shell);
  shell.run(takeAudioScene, scene, unavailable);
  // The mutes come first.
  mixer.reconcileMixerGraph();
  await patchChannelInputs(shell, mixer, shell.state.mixer.channels);
}
