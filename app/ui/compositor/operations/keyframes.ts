import { clamp } from '../../../shared/clamp.ts';
import {
  compareKeyframes,
  type Keyframe,
  type KeyframeParameter,
  keyframeParameterLabel,
} from '../../program/model/keyframe.ts';
import type { CompositeLayer } from '../../program/model/layer.ts';
import { layerParameterValue } from '../../program/model/layer-parameters.ts';
import { withCompositor, withLayerReplaced } from '../../program/operations/composition.ts';
import type { Operation } from '../../shell/operation.ts';
import type { State } from '../../state.ts';
import { inSeconds, playheadAt, selectedLayer, snapped, snapStep, timelineExtent } from '../model/timeline.ts';
import { withPlayhead } from './playhead.ts';
import { onLayer } from './timeline.ts';

/** Seconds. A keyframe this near to the playhead is the one under it. */
const UNDER_PLAYHEAD = 0.01;

const keyframeTime = ({ compositor }: State, time: number): number =>
  clamp(snapped(time, compositor.snap), 0, timelineExtent(compositor));

const withKeyframes = (state: State, layer: CompositeLayer, keyframes: readonly Keyframe[]): State =>
  withLayerReplaced(state, layer.id, { ...layer, keyframes: keyframes.toSorted(compareKeyframes) });

/** Fixes what the layer's field holds, not what the stage shows: the operator types a value, then keys it. */
export const setKeyframeAtPlayhead = onLayer<[parameter: KeyframeParameter, time?: number]>(
  (state, { now, newId }, layer, parameter, wanted = playheadAt(state.compositor, now)) => {
    const time = keyframeTime(state, wanted);
    const reach = snapStep(state.compositor.snap) / 2;
    const others = (layer.keyframes ?? []).filter(
      (keyframe) => keyframe.parameter !== parameter || Math.abs(keyframe.time - time) > reach + Number.EPSILON * 1000,
    );
    const value = layerParameterValue(layer, parameter) ?? 0;
    return {
      state: withKeyframes(state, layer, [...others, { id: newId('keyframe'), parameter, time, value }]),
      say: `${keyframeParameterLabel(parameter)} keyframed at ${inSeconds(time)}`,
    };
  },
);

const transformSet = ['opacity', 'scale', 'rotate', 'x', 'y', 'depth', 'fontSize', 'color'] as const;

export const setTransformKeyframes: Operation = (state, moment) => {
  const { id } = selectedLayer(state.compositor);
  return {
    state: transformSet.reduce(
      (keyed, parameter) => setKeyframeAtPlayhead(keyed, moment, id, parameter).state ?? keyed,
      state,
    ),
    say: `Transform and look keyframes set at ${inSeconds(playheadAt(state.compositor, moment.now))}`,
  };
};

export const removeKeyframe = onLayer<[keyframeId: string]>((state, _, layer, keyframeId) => ({
  state: withKeyframes(state, layer, layer.keyframes?.filter(({ id }) => id !== keyframeId) ?? []),
  say: 'Keyframe removed',
}));

export const moveKeyframe = onLayer<[keyframeId: string, time: number]>((state, _, layer, keyframeId, wanted) => {
  const time = keyframeTime(state, wanted);
  const moved = layer.keyframes?.map((keyframe) => (keyframe.id === keyframeId ? { ...keyframe, time } : keyframe));
  return moved ? { state: withKeyframes(state, layer, moved) } : {};
});

/** Goes to a keyframe: its layer, its parameter, its time. */
export const selectKeyframe: Operation<[layerId: string, keyframe: Keyframe]> = (state, _, layerId, keyframe) => ({
  state: withCompositor(withPlayhead(state, keyframe.time), {
    selectedLayerId: layerId,
    keyframeParameter: keyframe.parameter,
  }),
});

export const stepKeyframeSelection: Operation<[direction: -1 | 1]> = (state, moment, direction) => {
  const layer = selectedLayer(state.compositor);
  const sorted = layer.keyframes?.toSorted(compareKeyframes) ?? [];
  const ahead = direction > 0 ? sorted : sorted.toReversed();
  const playhead = playheadAt(state.compositor, moment.now);
  const next = ahead.find(({ time }) => (time - playhead) * direction > UNDER_PLAYHEAD) ?? ahead[0];
  if (!next) return { say: 'No keyframes on selected layer' };
  return {
    ...selectKeyframe(state, moment, layer.id, next),
    say: `${keyframeParameterLabel(next.parameter)} keyframe selected`,
  };
};
