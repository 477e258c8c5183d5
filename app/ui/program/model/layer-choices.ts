/** What the editors offer for the fields of a layer: the stored value and its name. */
export const motions = {
  none: 'No Motion',
  fade: 'Fade',
  slide: 'Slide',
  zoom: 'Zoom',
  crawl: 'Crawl',
  rotate: 'Rotate',
  'flip-3d': '3D Flip',
  pulse: 'Pulse',
  orbit: 'Orbit',
  typewriter: 'Typewriter',
  bounce: 'Bounce',
  shimmer: 'Shimmer',
  'blur-in': 'Blur In',
  'ken-burns': 'Ken Burns',
} as const;

export const backgroundStyles = {
  gradient: 'Gradient',
  solid: 'Solid',
  mesh: 'Mesh',
  stripes: 'Stripes',
  aurora: 'Aurora',
  'light-beams': 'Light Beams',
  prism: 'Prism',
  particles: 'Particles',
  'stained-glass': 'Stained Glass',
  procedural: 'Procedural Shader',
  imported: 'Imported',
} as const;

export const imageBlends = {
  normal: 'Normal',
  multiply: 'Multiply',
  screen: 'Screen',
  overlay: 'Overlay',
  'soft-light': 'Soft Light',
  'color-dodge': 'Color Dodge',
} as const;

export const layerBlends = { ...imageBlends, normal: 'Normal Blend', lighten: 'Lighten', darken: 'Darken' } as const;

export type LayerBlend = keyof typeof layerBlends;

/** Files bring any word; some would wipe out what lies behind. */
export const isLayerBlend = (value: string): value is LayerBlend => Object.hasOwn(layerBlends, value);

export const imageMasks = {
  none: 'No Mask',
  rounded: 'Rounded',
  circle: 'Circle',
  arch: 'Arch',
  diamond: 'Diamond',
  'wide-cross': 'Cross',
} as const;

export const imageFits = { cover: 'Cover', contain: 'Contain', fill: 'Fill' } as const;

/** Layouts and shapes are stored under their names. The first one stands for a layer that names none. */
export const titleLayouts = [
  'Clean Broadcast',
  'Modern Corporate',
  'Elegant Wedding',
  'Church Worship',
  'Minimal',
  'News',
  'Cinematic',
  'Luxury Gold',
  'Glass',
  'Neon',
  'Gradient',
  'Technology',
  'Podcast',
  'Livestream',
] as const;

export const titleShapes = [
  'Line',
  'Circle',
  'Rounded Rectangle',
  'Diamond',
  'Hexagon',
  'Arrow',
  'Wave',
  'Cross',
  'Crown',
  'Dove',
  'Music Note',
  'Microphone',
  'Camera',
  'Play Icon',
  'Star',
  'Heart',
  'Leaf',
  'Laurel',
] as const;
