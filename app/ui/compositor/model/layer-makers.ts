import type { GraphicElementPreset } from '../../library/model/graphic-elements.ts';
import { type MotionBackgroundPreset, motionBackgroundPresets } from '../../library/model/motion-backgrounds.ts';
import { type ProceduralBackgroundPreset, proceduralShaderParams } from '../../library/model/procedural-backgrounds.ts';
import { compareKeyframes, type Keyframe, type KeyframeParameter } from '../../program/model/keyframe.ts';
import type { CompositeLayer } from '../../program/model/layer.ts';
import { layerKindDefaults } from '../../program/model/layer-defaults.ts';
import type { CompositeLayerKind } from '../../program/model/layer-kinds.ts';
import type { Motion } from '../../program/model/motion.ts';

/** A layer that stands in no list yet. */
export type NewLayer = Omit<CompositeLayer, 'id'>;

export type NewId = (prefix: string) => string;

export function newLayerOfKind(kind: CompositeLayerKind): NewLayer {
  return { ...layerKindDefaults[kind], kind, enabled: true };
}

export function keyframesOf(
  newId: NewId,
  keys: readonly (readonly [parameter: KeyframeParameter, time: number, value: number])[],
): readonly Keyframe[] {
  return keys
    .map(([parameter, time, value]) => ({ id: newId('keyframe'), parameter, time, value }))
    .sort(compareKeyframes);
}

const plain = {
  enabled: true,
  start: 0,
  backgroundStyle: 'gradient',
  opacity: 100,
  scale: 100,
  rotate: 0,
} as const satisfies Partial<NewLayer>;

export function elementLayer({ name, content, color, effect, motion }: GraphicElementPreset): NewLayer {
  return {
    ...plain,
    kind: 'element',
    name: `${name} Element`,
    content,
    color,
    effect,
    motion,
    duration: 14,
    fontFamily: 'Display',
    fontSize: 92,
    opacity: 94,
    depth: 22,
  };
}

/** What one click makes. They name no place and no shadow, so an image is a framed square. */
export const generatedElements = {
  title: {
    ...plain,
    kind: 'animated-title',
    name: 'Animated Text',
    content: 'Orvalend',
    start: 1,
    duration: 12,
    color: '#f6c85f',
    fontFamily: 'Display',
    fontSize: 74,
    motion: 'shimmer',
    effect: 'neon',
    depth: 32,
  },
  scripture: {
    ...plain,
    kind: 'animated-title',
    name: 'Scripture Text',
    content: 'The Lord is my shepherd',
    start: 3,
    duration: 16,
    color: '#f6c85f',
    fontFamily: 'Serif',
    fontSize: 58,
    motion: 'blur-in',
    effect: 'outline',
    depth: 18,
  },
  mesh: {
    ...plain,
    kind: 'background',
    name: 'Aurora Worship Background',
    content: 'Aurora worship atmosphere',
    duration: 30,
    backgroundStyle: 'aurora',
    color: '#70a7ff',
    fontFamily: 'Inter',
    fontSize: 32,
    motion: 'orbit',
    effect: 'spotlight',
    opacity: 92,
    scale: 105,
    depth: 0,
  },
  video: {
    ...plain,
    kind: 'video',
    name: 'Video',
    content: 'Upload a video file',
    duration: 30,
    backgroundStyle: 'imported',
    color: '#70a7ff',
    fontFamily: 'Inter',
    fontSize: 34,
    motion: 'none',
    effect: 'none',
    depth: 0,
  },
  'image-frame': {
    ...plain,
    kind: 'image',
    name: 'Image Frame',
    content: 'Imported image frame',
    duration: 12,
    color: '#70a7ff',
    fontFamily: 'Inter',
    fontSize: 42,
    motion: 'ken-burns',
    effect: 'glass',
    opacity: 94,
    depth: 24,
  },
  element: elementLayer({ name: 'Cross', content: 'Cross', color: '#f6c85f', effect: 'glow', motion: 'fade' }),
  lower: {
    ...plain,
    kind: 'lower-third',
    name: 'Lower Third',
    content: 'Pastor Name / Message Title',
    start: 2,
    duration: 14,
    color: '#42d392',
    fontFamily: 'Condensed',
    fontSize: 34,
    motion: 'slide',
    effect: 'shadow',
    opacity: 96,
    depth: 8,
  },
} as const satisfies Record<string, NewLayer>;

export type GeneratedElementId = keyof typeof generatedElements;

const tiltsX = [-12, -8, -5, 4, 8, 11];
const tiltsY = [-14, -9, -4, 5, 10, 14];

/** The scale of a scene that moves into the depth. */
const nearing: Readonly<Partial<Record<Motion, number>>> = { 'ken-burns': 114, zoom: 110 };

/** Neighbours in the catalogue lean and breathe differently: their place there decides how. */
export function generatorLayer(preset: MotionBackgroundPreset, length: number, newId: NewId): NewLayer {
  const { id: look, name, content, color, effect, motion } = preset;
  const place = Math.max(
    0,
    motionBackgroundPresets.findIndex((one) => one.name === name),
  );
  const rotateY = tiltsY[(place + 2) % 6] ?? 0;
  const scale = nearing[motion] ?? 106 + (place % 4);
  return {
    ...plain,
    kind: 'background',
    name: `${name} Background`,
    backgroundStyle: look,
    content,
    color,
    effect,
    motion,
    fontFamily: 'Inter',
    fontSize: 34,
    opacity: 96,
    duration: Math.max(30, length),
    effectStart: 0,
    effectDuration: Math.max(6, 0.72 * length),
    depth: 28 + (place % 6) * 7,
    rotateX: tiltsX[place % 6] ?? 0,
    rotateY,
    scale,
    rotate: (place % 5) - 2,
    shadow: 78 + (place % 4) * 5,
    layerBlend: look === 'particles' || look === 'light-beams' ? 'screen' : 'soft-light',
    layerBlur: look === 'mesh' ? 0.4 : (120 + (place % 3) * 45) / 100,
    keyframes: keyframesOf(newId, [
      ['opacity', 0, 84],
      ['opacity', Math.max(1, 0.12 * length), 96],
      ['opacity', Math.max(2, 0.72 * length), 92],
      ['scale', 0, Math.max(96, scale - 8)],
      ['scale', Math.max(2, 0.48 * length), scale],
      ['rotateY', 0, rotateY],
      ['rotateY', Math.max(2, length), -0.45 * rotateY],
    ]),
  };
}

export function proceduralLayer(preset: ProceduralBackgroundPreset): NewLayer {
  const { id, name, category, motif, color1, shaderStyle } = preset;
  return {
    ...newLayerOfKind('background'),
    name,
    content: `${category} / ${motif} / procedural shader`,
    backgroundStyle: 'procedural',
    color: color1,
    duration: 60,
    effect: { Worship: 'God Rays', Space: 'Nebula' }[category] ?? 'Soft Glow',
    motion: category === 'Geometry' || category === 'Sci-Fi' ? 'orbit' : 'ken-burns',
    opacity: 100,
    proceduralParams: proceduralShaderParams(preset),
    proceduralPresetId: id,
    proceduralPresetName: name,
    proceduralCategory: category,
    proceduralMotif: motif,
    proceduralShaderStyle: shaderStyle,
  };
}
