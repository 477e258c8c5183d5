import {
  compareKeyframes,
  type Keyframe,
  type KeyframeParameter,
  keyframeParameters,
  keyframeValueAt,
  type ParameterValue,
  parameterType,
} from './keyframe.ts';
import type { CompositeLayer } from './layer.ts';

const whenAbsent: { readonly [K in KeyframeParameter]?: ParameterValue } = {
  x: 0,
  y: 0,
  rotateX: 0,
  rotateY: 0,
  layerBlend: 'normal',
  layerBlur: 0,
  shadow: 64,
  imageBlend: 'normal',
  imageFit: 'cover',
  imageMask: 'none',
  removeBackground: false,
  effectStart: 0,
};

/** What a layer shows for a parameter that it may not carry. */
export function layerParameterValue(
  layer: CompositeLayer,
  parameter: KeyframeParameter,
): CompositeLayer[KeyframeParameter] {
  if (parameter === 'effectDuration') return layer.effectDuration ?? layer.duration;
  return layer[parameter] ?? (whenAbsent[parameter] as CompositeLayer[KeyframeParameter]);
}

export function setLayerParameter(
  layer: CompositeLayer,
  parameter: KeyframeParameter,
  value: ParameterValue,
): CompositeLayer {
  return { ...layer, [parameter]: converted(parameter, value) };
}

function converted(parameter: KeyframeParameter, value: ParameterValue): ParameterValue {
  const type = parameterType(parameter);
  if (type === 'number') return Number(value);
  return type === 'boolean' ? Boolean(value) : String(value);
}

/** The layer as it is at a time of its composition. */
export function applyKeyframes(layer: CompositeLayer, time: number): CompositeLayer {
  const { keyframes } = layer;
  if (!keyframes?.length) return layer;
  return coursesOf(keyframes).reduce(
    (shown, [parameter, own]) =>
      setLayerParameter(shown, parameter, keyframeValueAt(own, time, parameterType(parameter))),
    layer,
  );
}

/** The parameters that are on their way from one value to another at a time. */
export function changingAt({ keyframes }: CompositeLayer, time: number): readonly KeyframeParameter[] {
  if (!keyframes) return [];
  return coursesOf(keyframes)
    .filter(([, own]) => {
      const next = own.findIndex((keyframe) => keyframe.time > time);
      return next > 0 && own[next]?.value !== own[next - 1]?.value;
    })
    .map(([parameter]) => parameter);
}

type Course = readonly [KeyframeParameter, readonly Keyframe[]];

const knownCourses = new WeakMap<readonly Keyframe[], readonly Course[]>();

/** The keyframes of each parameter in their order. Sorted once for a list, not with every frame. */
function coursesOf(keyframes: readonly Keyframe[]): readonly Course[] {
  const known = knownCourses.get(keyframes);
  if (known) return known;
  const sorted = keyframes.toSorted(compareKeyframes);
  const courses = keyframeParameters
    .map((parameter): Course => [parameter, sorted.filter((keyframe) => keyframe.parameter === parameter)])
    .filter(([, own]) => own.length > 0);
  knownCourses.set(keyframes, courses);
  return courses;
}

const placed = ['x', 'y', 'scale', 'rotate'] as const;
export type LayerPatch = Partial<Pick<CompositeLayer, (typeof placed)[number] | 'timer' | 'keyframes'>>;

/**
 * The change of a layer that is moved, turned or scaled by hand. `base` is the stored layer, `shown` what the operator
 * sees of it now. The whole animation moves along: the layer stays under the pointer and keeps its course.
 */
export function applyLayerTransformDelta(base: CompositeLayer, shown: CompositeLayer, values: LayerPatch): LayerPatch {
  let patch = values;
  let { keyframes } = base;
  for (const parameter of placed) {
    const wanted = values[parameter];
    if (wanted === undefined || !Number.isFinite(wanted)) continue;
    const seen = shown[parameter] ?? 0;
    const moved = (value: number): number =>
      parameter === 'scale' && seen !== 0 ? value * (wanted / seen) : value + (wanted - seen);
    patch = { ...patch, [parameter]: moved(base[parameter] ?? 0) };
    keyframes = keyframes?.map((keyframe) =>
      keyframe.parameter === parameter && typeof keyframe.value === 'number'
        ? { ...keyframe, value: moved(keyframe.value) }
        : keyframe,
    );
  }
  return keyframes && keyframes !== base.keyframes ? { ...patch, keyframes } : patch;
}
