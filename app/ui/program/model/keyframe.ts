export type KeyframeParameter =
  | 'opacity'
  | 'scale'
  | 'rotate'
  | 'rotateX'
  | 'rotateY'
  | 'x'
  | 'y'
  | 'depth'
  | 'shadow'
  | 'layerBlur'
  | 'fontSize'
  | 'color'
  | 'start'
  | 'duration'
  | 'effectStart'
  | 'effectDuration'
  | 'motion'
  | 'effect'
  | 'backgroundStyle'
  | 'fontFamily'
  | 'content'
  | 'layerBlend'
  | 'imageBlend'
  | 'imageFit'
  | 'imageMask'
  | 'removeBackground';

/** The value of one parameter of a layer at one moment of its composition. */
export type Keyframe = {
  readonly id: string;
  readonly parameter: KeyframeParameter;
  /** Seconds of the composition, not of the layer: a moved layer leaves its keyframes where they are. */
  readonly time: number;
  readonly value: number | string | boolean;
};
