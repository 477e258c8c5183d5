import { slugify } from '../../../shared/slug.ts';

/** What a layout does to a title. One that names nothing has the common look. */
export type TitleLayoutTraits = {
  /** The words stand on a translucent panel. */
  readonly panel?: true;
  /** Blurs what lies behind the words. */
  readonly frosted?: true;
  readonly serif?: true;
  readonly capitals?: true;
  /** Glows like a tube of light. */
  readonly neon?: true;
  /** Only templates have it. */
  readonly unlisted?: true;
};

/** Every layout, by its stored name, in the order in which they are offered. */
const layouts = {
  'Clean Broadcast': { panel: true },
  'Modern Corporate': { panel: true },
  'Elegant Wedding': { frosted: true, serif: true },
  'Church Worship': {},
  Minimal: {},
  News: { capitals: true },
  Sports: { capitals: true, unlisted: true },
  Cinematic: {},
  'Luxury Gold': { frosted: true, serif: true },
  Glass: { panel: true, frosted: true },
  Neon: { neon: true },
  Gradient: {},
  'Dark Theme': { unlisted: true },
  'Light Theme': { unlisted: true },
  Technology: { capitals: true },
  Podcast: {},
  Livestream: {},
  Gaming: { unlisted: true },
} as const satisfies Readonly<Record<string, TitleLayoutTraits>>;

export type TitleLayout = keyof typeof layouts;

export const everyTitleLayout = Object.keys(layouts) as readonly TitleLayout[];

const traitsOf = (layout: TitleLayout): TitleLayoutTraits => layouts[layout];

/** Those that an editor offers. */
export const titleLayouts = everyTitleLayout.filter((layout) => !traitsOf(layout).unlisted);

/** Every shape, by its stored name, in the order in which they are offered. */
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

export type TitleShape = (typeof titleShapes)[number];

// Files bring any name, in any spelling.
const traitsBySlug = new Map(everyTitleLayout.map((layout) => [slugify(layout), traitsOf(layout)]));
const shapesBySlug = new Map(titleShapes.map((shape): [string, TitleShape] => [slugify(shape), shape]));
// Some call the panel so.
shapesBySlug.set('glass', 'Rounded Rectangle');

const commonLook: TitleLayoutTraits = {};

/** A title without a layout, or with one that isn't known, has the common look. */
export const titleLayoutTraits = (name = ''): TitleLayoutTraits => traitsBySlug.get(slugify(name)) ?? commonLook;

/** Nothing for a name that isn't known. */
export const titleShapeOf = (name = 'Line'): TitleShape | null => shapesBySlug.get(slugify(name)) ?? null;
