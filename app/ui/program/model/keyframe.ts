/** The parameters of a layer that can change over time, in the order in which they are offered and applied. */
export const keyframeParameters = [
  'opacity',
  'scale',
  'rotate',
  'rotateX',
  'rotateY',
  'x',
  'y',
  'depth',
  'shadow',
  'layerBlur',
  'fontSize',
  'color',
  'start',
  'duration',
  'effectStart',
  'effectDuration',
  'motion',
  'effect',
  'backgroundStyle',
  'fontFamily',
  'content',
  'layerBlend',
  'imageBlend',
  'imageFit',
  'imageMask',
  'removeBackground',
] as const;

export type KeyframeParameter = (typeof keyframeParameters)[number];

/** The value of one parameter of a layer at one moment of its composition. */
export type Keyframe = {
  readonly id: string;
  readonly parameter: KeyframeParameter;
  /** Seconds of the composition, not of the layer: a moved layer leaves its keyframes where they are. */
  readonly time: number;
  readonly value: number | string | boolean;
};
