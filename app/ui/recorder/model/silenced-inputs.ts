import type { Trouble } from '../../shell/model/trouble.ts';
import type { State } from '../../state.ts';

const silenced: readonly Trouble[] = [
  { sentence: 'Microphones are silent for the take. Press Stop playback', tone: 'warn', place: { workspace: 'audio' } },
];
const none: readonly Trouble[] = [];

/** The recorder may be closed, or Live in front: somebody would begin the service with dead microphones. */
export const silencedInputs = ({ mixer: { channels, take } }: State): readonly Trouble[] =>
  channels.some(({ id, armed, inputSource }) => armed && inputSource !== 'none' && take.playbackIds.includes(id))
    ? silenced
    : none;
