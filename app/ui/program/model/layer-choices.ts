/** What the editors offer for the fields of a layer: the stored value and its name. */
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
