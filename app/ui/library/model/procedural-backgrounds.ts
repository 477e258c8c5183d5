import { shiftHue } from '../../../shared/hex-color.ts';
import { slugify } from '../../../shared/slug.ts';
import type { PatternStyle, ProceduralParams } from '../../program/model/procedural.ts';

export type BackgroundCategory = {
  readonly category: string;
  /** How many backgrounds are made from it. */
  readonly count: number;
  readonly colors: readonly [string, string, string];
  readonly style: PatternStyle;
  readonly motifs: readonly string[];
};

export const proceduralBackgroundCategories: readonly BackgroundCategory[] = [
  {
    category: 'Worship',
    count: 25,
    colors: ['#f6c85f', '#70a7ff', '#f8fbff'],
    style: 0,
    motifs: [
      'Heaven Clouds',
      'Golden Heaven',
      'Prayer Glow',
      'Worship Lights',
      'Cross Light',
      'Glory Rays',
      'Holy Spirit Fire',
      'Soft White Clouds',
      'Sunrise Worship',
      'Blue Worship Atmosphere',
      'Communion',
      'Baptism Water',
      'Pentecost Fire',
      'White Sparkles',
      'Dove Motion',
      'Scripture Background',
      'Gentle Light',
    ],
  },
  {
    category: 'Cinematic',
    count: 60,
    colors: ['#f6c85f', '#111722', '#ff7a90'],
    style: 1,
    motifs: [
      '3D Glory Cross',
      'Moving Worship Beams',
      'Golden Dust',
      'Sanctuary Haze',
      'Floating Smoke',
      'Prayer Mist',
      'Lens Flares',
      'Volumetric Light',
      'Floating Embers',
      'Praise Bokeh',
      'Fireflies',
      'Dream Glow',
      'Warm Sunset',
      'Cold Moonlight',
      'Altar Backlight',
      'Stage Light Sweep',
      'Crown Room',
      'Cathedral Depth',
      'Open Heaven',
      'Choir Glow',
    ],
  },
  {
    category: 'Space',
    count: 40,
    colors: ['#70a7ff', '#8b5cf6', '#f8fbff'],
    style: 2,
    motifs: [
      'Galaxy',
      'Nebula',
      'Stars',
      'Black Hole',
      'Wormhole',
      'Aurora',
      'Planet Surface',
      'Space Dust',
      'Cosmic Clouds',
      'Milky Way',
      'Solar Flare',
      'Supernova',
      'Meteor Shower',
    ],
  },
  {
    category: 'Water',
    count: 30,
    colors: ['#70a7ff', '#42d392', '#f8fbff'],
    style: 3,
    motifs: [
      'Ocean',
      'Underwater',
      'Ripples',
      'Rain',
      'Waterfall',
      'Waves',
      'Reflection',
      'Bubble Flow',
      'Caustics',
      'River',
    ],
  },
  {
    category: 'Fire',
    count: 30,
    colors: ['#ff7a90', '#f6c85f', '#ff4d5f'],
    style: 4,
    motifs: ['Flames', 'Campfire', 'Embers', 'Lava', 'Molten Rock', 'Fire Storm', 'Heat Waves', 'Sparks', 'Torch Fire'],
  },
  {
    category: 'Nature',
    count: 40,
    colors: ['#42d392', '#f6c85f', '#70a7ff'],
    style: 5,
    motifs: [
      'Forest',
      'Mountains',
      'Trees',
      'Wind',
      'Leaves',
      'Flowers',
      'Grass',
      'Wheat',
      'Autumn',
      'Snow',
      'Desert',
      'Jungle',
      'Tropical',
      'Ocean Sunset',
    ],
  },
  {
    category: 'Abstract',
    count: 50,
    colors: ['#70a7ff', '#ff7a90', '#f6c85f'],
    style: 6,
    motifs: [
      'Animated Gradients',
      'Silk Motion',
      'Ink in Water',
      'Liquid Colors',
      'Fluid Simulation',
      'Marble',
      'Paint Flow',
      'Ribbon Waves',
      'Organic Motion',
      'Infinite Shapes',
    ],
  },
  {
    category: 'Geometry',
    count: 40,
    colors: ['#f8fbff', '#70a7ff', '#42d392'],
    style: 7,
    motifs: [
      'Hexagons',
      'Triangles',
      'Cubes',
      'Wireframes',
      'Circles',
      'Spirals',
      'Tunnel',
      'Polygon Mesh',
      'Fractal',
      'Kaleidoscope',
    ],
  },
  {
    category: 'Sci-Fi',
    count: 40,
    colors: ['#42d392', '#70a7ff', '#8b5cf6'],
    style: 8,
    motifs: [
      'HUD',
      'Hologram',
      'Matrix',
      'Data Flow',
      'Cyber Grid',
      'Scan Lines',
      'Portal',
      'Energy Core',
      'Digital Tunnel',
      'Electric Pulse',
    ],
  },
  {
    category: 'Celebration',
    count: 25,
    colors: ['#f6c85f', '#ff7a90', '#70a7ff'],
    style: 9,
    motifs: ['Confetti', 'Balloons', 'Gold Glitter', 'Fireworks', 'Celebration Lights', 'Streamers', 'Party Glow'],
  },
  {
    category: 'Christmas',
    count: 20,
    colors: ['#f8fbff', '#42d392', '#ff4d5f'],
    style: 10,
    motifs: [
      'Snow',
      'Christmas Lights',
      'Winter Forest',
      'Candle Glow',
      'Gold Bells',
      'Nativity Light',
      'Bethlehem Night',
    ],
  },
  {
    category: 'Easter',
    count: 20,
    colors: ['#f6c85f', '#f8fbff', '#70a7ff'],
    style: 11,
    motifs: ['Empty Tomb', 'Resurrection Light', 'Cross Sunrise', 'Rolling Stone', 'Hope Light'],
  },
  {
    category: 'Patriotic',
    count: 20,
    colors: ['#70a7ff', '#ff4d5f', '#f8fbff'],
    style: 12,
    motifs: ['Flag Waves', 'Stars', 'National Colors', 'Monument Light', 'Freedom Sky'],
  },
];

/** A moving background that a shader draws. Saved projects name it by its id. */
export type ProceduralBackgroundPreset = {
  readonly id: string;
  readonly name: string;
  readonly category: string;
  readonly motif: string;
  readonly color1: string;
  readonly color2: string;
  readonly color3: string;
  readonly shaderStyle: PatternStyle;
  /** Its place in its category, from 1. */
  readonly variation: number;
};

function presetsOf({ category, count, colors, style, motifs }: BackgroundCategory): ProceduralBackgroundPreset[] {
  return Array.from({ length: count }, (_, place) => {
    const motif = motifs[place % motifs.length] ?? category;
    const variation = place + 1;
    return {
      id: `${slugify(category)}-${slugify(motif)}-${variation}`,
      name: `${motif} ${String(variation).padStart(2, '0')}`,
      category,
      motif,
      color1: shiftHue(colors[0], 9 * place),
      color2: shiftHue(colors[1], 13 * place + 20),
      color3: shiftHue(colors[2], 17 * place + 42),
      shaderStyle: style,
      variation,
    };
  });
}

export function generateBackgroundPresets(): readonly ProceduralBackgroundPreset[] {
  return proceduralBackgroundCategories.flatMap(presetsOf);
}

export const proceduralBackgroundPresets = generateBackgroundPresets();

export function proceduralShaderParams(preset: ProceduralBackgroundPreset): ProceduralParams {
  const { variation: v, shaderStyle, color1, color2, color3 } = preset;
  return {
    speed: 0.35 + (v % 8) * 0.08,
    scale: 1 + (v % 8) * 0.08,
    brightness: 1,
    contrast: 1,
    saturation: 1.08,
    glow: 0.35 + (v % 5) * 0.11,
    noise: 0.38 + (v % 9) * 0.04,
    direction: (23 * v) % 360,
    rotation: (11 * v) % 360,
    wind: ((v % 7) - 3) * 0.08,
    intensity: 0.7 + (v % 6) * 0.08,
    density: 0.45 + (v % 7) * 0.08,
    particleCount: 40 + (v % 9) * 16,
    turbulence: 0.45 + (v % 6) * 0.09,
    randomSeed: 37 * v + 101 * shaderStyle,
    color1,
    color2,
    color3,
    blur: shaderStyle === 1 ? 1.2 : 0,
    blendMode: 'screen',
    opacity: 1,
  };
}
