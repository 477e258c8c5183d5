import { Endings } from '../../../shared/endings.ts';
import { sameContent } from '../../../shared/keep.ts';
import type { RecordingTrack } from '../../../shared/take-manifest.ts';
import { mixerEngine } from '../../mixer/engine/mixer.ts';
import { widthOf } from '../../mixer/model/channel.ts';
import { channelOf } from '../../mixer/model/mixer-state.ts';
import { changeMixer } from '../../mixer/operations/change-mixer.ts';
import type { Area } from '../../shell/area.ts';
import { troubles } from '../../shell/engine/troubles.ts';
import type { EngineMaker } from '../../shell/engines.ts';
import { TakeRecorder } from './take-recorder.ts';

export const takeRecorder: EngineMaker<TakeRecorder> = (_, { bridge }) => new TakeRecorder(bridge?.multitrack);

/** The mixer knows when a take is recorded; a take ends with the mixer, or with one of its tracks. */
export const joinMixer: NonNullable<Area['start']> = (shell, _, engines) => {
  const recorder = engines.get(takeRecorder);
  const { playback } = recorder;

  function isGone({ id, channels }: RecordingTrack): boolean {
    const channel = channelOf(shell.state.mixer, id);
    return id !== 'master' && (!channel || widthOf(channel) !== channels);
  }

  function followLayout(): void {
    const { ids, take } = playback;
    if (take?.tracks.some((track) => ids.has(track.id) && isGone(track))) playback.stop();
    if (recorder.status.state !== 'stopping' && recorder.tracks.some(isGone)) {
      recorder.fail('Track layout changed; recording finalized');
    }
  }

  function tellMixer(): void {
    const { take } = shell.state.mixer;
    const recordedIds = recorder.tracks.map(({ id }) => id);
    const now = { ...take, recording: recorder.status.state !== 'idle', recordedIds };
    if (!sameContent(now, take)) shell.run(changeMixer, { take: now });
  }

  return new Endings([
    recorder.subscribe(tellMixer),
    shell.watch(({ mixer }) => mixer.channels, followLayout),
    engines.get(mixerEngine).beforeStop(() => {
      playback.stop();
      return recorder.stop();
    }),
  ]).end;
};

/**
 * The operator may be in Live, with the panel closed: the activity line tells of each new state. That a take is paused
 * stands at the foot, and that it has ended by itself until somebody records again.
 */
export const tellOfEndings: NonNullable<Area['start']> = (shell, _, engines) => {
  const recorder = engines.get(takeRecorder);
  const { tell } = engines.get(troubles);
  const place = { workspace: 'audio', open: () => void shell.run(changeMixer, { songPanelOpen: true }) } as const;
  const said = { recording: '', playback: '', state: recorder.status.state };
  void recorder.saveOrphan();
  return recorder.subscribe(() => {
    const [recording, playback, { state, message }] = [recorder.failure, recorder.playback.failure, recorder.status];
    if (recording !== said.recording) {
      const sentence = `Multitrack recording stopped: ${recording}`;
      tell('take', recording ? [{ sentence, tone: 'error', place }] : []);
      if (recording) shell.say(sentence);
    }
    if (playback && playback !== said.playback) shell.say(playback);
    if (state !== said.state) {
      const sentence = 'Multitrack recording is paused';
      tell('take-paused', state === 'paused' ? [{ sentence, tone: 'warn', place }] : []);
      if (state === 'paused') shell.say(sentence);
      if (state === 'recording') shell.say(`Multitrack recording ${said.state === 'paused' ? 'goes on' : 'has begun'}`);
      if (state === 'idle' && !recording) shell.say(message);
    }
    Object.assign(said, { recording, playback, state });
  });
};
