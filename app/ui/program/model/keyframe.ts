import { clamp } from '../../../shared/clamp.ts';
import { mixHexColors } from '../../../shared/hex-color.ts';

/** The parameters of a layer that can change over time, in the order in which they are offered and applied. */
const parameters = {
  opacity: ['Opacity', 'number'],
  scale: ['Scale', 'number'],
  rotate: ['Rotate', 'number'],
  rotateX: ['3D tilt X', 'number'],
  rotateY: ['3D tilt Y', 'number'],
  x: ['X position', 'number'],
  y: ['Y position', 'number'],
  depth: ['3D depth', 'number'],
  shadow: ['Shadow', 'number'],
  layerBlur: ['Blur', 'number'],
  fontSize: ['Font size', 'number'],
  color: ['Color', 'color'],
  start: ['Start time', 'number'],
  duration: ['Duration', 'number'],
  effectStart: ['Effect start', 'number'],
  effectDuration: ['Effect length', 'number'],
  motion: ['Motion', 'step'],
  effect: ['Effect', 'step'],
  backgroundStyle: ['Background style', 'step'],
  fontFamily: ['Font', 'step'],
  content: ['Content', 'step'],
  layerBlend: ['Layer blend', 'step'],
  imageBlend: ['Image blend', 'step'],
  imageFit: ['Image fit', 'step'],
  imageMask: ['Image mask', 'step'],
  removeBackground: ['Remove background', 'boolean'],
} as const;

export type KeyframeParameter = keyof typeof parameters;
/** Numbers move evenly, colours blend, everything else holds until the next keyframe. */
export type ParameterType = 'number' | 'color' | 'step' | 'boolean';
export type ParameterValue = number | string | boolean;

export const keyframeParameters = Object.keys(parameters) as readonly KeyframeParameter[];

/** The value of one parameter of a layer at one moment of its composition. */
export type Keyframe = {
  readonly id: string;
  readonly parameter: KeyframeParameter;
  /** Seconds of the composition, not of the layer: a moved layer leaves its keyframes where they are. */
  readonly time: number;
  readonly value: ParameterValue;
};

export function keyframeParameterLabel(parameter: KeyframeParameter): string {
  return parameters[parameter]?.[0] ?? parameter;
}

export function parameterType(parameter: KeyframeParameter): ParameterType {
  return parameters[parameter][1];
}

export function formatParameterValue(value: unknown): string {
  return typeof value === 'number' && !Number.isInteger(value) ? value.toFixed(1) : String(value);
}

export function compareKeyframes(a: Keyframe, b: Keyframe): number {
  return a.time - b.time || a.parameter.localeCompare(b.parameter);
}

/** Where a keyframe stands within its layer's time, in percent. */
export function keyframePercent(layer: { readonly start: number; readonly duration: number }, at: Keyframe): number {
  return layer.duration <= 0 ? 0 : clamp(((at.time - layer.start) / layer.duration) * 100, 0, 100);
}

/** The value of one parameter at a time. Its keyframes come in their order, at least one. */
export function keyframeValueAt(keyframes: readonly Keyframe[], time: number, type: ParameterType): ParameterValue {
  const [first, last] = [keyframes[0], keyframes.at(-1)];
  if (!first || !last) throw new Error('A parameter without keyframes has no value');
  if (time <= first.time) return first.value;
  if (time >= last.time) return last.value;
  const index = keyframes.findIndex((keyframe) => keyframe.time >= time);
  const next = keyframes[index] ?? last;
  const previous = keyframes[index - 1] ?? next;
  if (previous.time === next.time) return next.value;
  const share = (time - previous.time) / (next.time - previous.time);
  const [from, to] = [previous.value, next.value];
  if (type === 'number' && typeof from === 'number' && typeof to === 'number') {
    return Math.round((from + (to - from) * share) * 1000) / 1000;
  }
  return type === 'color' && typeof from === 'string' && typeof to === 'string' ? mixHexColors(from, to, share) : from;
}
