import { clamp } from '../../../shared/clamp.ts';
import { withCompositor } from '../../program/operations/composition.ts';
import type { Operation } from '../../shell/operation.ts';
import type { State } from '../../state.ts';
import { hundredths, inSeconds, playheadAt, snapped, timelineExtent } from '../model/timeline.ts';

/** If the composition plays, its clock takes up again from there. */
export function withPlayhead(state: State, time: number, playing = state.compositor.playing): State {
  const within = hundredths(clamp(time, 0, timelineExtent(state.compositor)));
  return withCompositor(state, { time: within, playing, origin: null });
}

export const seekPlayhead: Operation<[time: number, snap?: boolean]> = (state, _, time, snap = false) => ({
  state: withPlayhead(state, snap ? snapped(time, state.compositor.snap) : time),
});

export const setPlayback: Operation<[playing: boolean]> = (state, { now }, playing) => ({
  state: withPlayhead(state, playheadAt(state.compositor, now), playing),
});

export const togglePlayback: Operation = (state, moment) => setPlayback(state, moment, !state.compositor.playing);

export const stopPlayback: Operation = (state) => ({ state: withPlayhead(state, 0, false) });

export const toggleLooping: Operation = (state) => ({
  state: withCompositor(state, { looping: !state.compositor.looping }),
});

/** A step is eight snaps, but between one and five seconds. */
export const nudgePlayhead: Operation<[direction: -1 | 1]> = (state, { now }, direction) => {
  const step = clamp(8 * state.compositor.snap, 1, 5);
  return {
    state: withPlayhead(state, playheadAt(state.compositor, now) + direction * step, false),
    say: `${direction < 0 ? 'Rewound' : 'Forwarded'} ${inSeconds(step)}`,
  };
};

export const jumpPlayhead: Operation<[to: 'start' | 'end']> = (state, _, to) => ({
  state: withPlayhead(state, to === 'start' ? 0 : timelineExtent(state.compositor), false),
  say: `Playhead moved to ${to}`,
});
