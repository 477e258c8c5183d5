import { shiftHue } from '../../../shared/hex-color.ts';
import { slugify } from '../../../shared/slug.ts';
import type { TitleKind } from '../../program/model/layer-kinds.ts';
import type { Motion } from '../../program/model/motion.ts';
import { everyTitleLayout, type TitleLayout, type TitleShape, titleShapes } from '../../program/model/title-looks.ts';

export type TemplateCategory = {
  readonly category: string;
  /** How many templates are made from it. */
  readonly count: number;
  readonly kind: TitleKind;
  /** What they are good for, taken in turn. */
  readonly uses: readonly string[];
};

export const titleTemplateCategories: readonly TemplateCategory[] = [
  {
    category: 'Lower Thirds',
    count: 180,
    kind: 'lower-third',
    uses: [
      'Speaker Name',
      'Guest Speaker',
      'Interview',
      'Host',
      'Presenter',
      'Sponsor',
      'Scripture Lower Third',
      'Worship Lyrics',
    ],
  },
  {
    category: 'Title Cards',
    count: 120,
    kind: 'animated-title',
    uses: [
      'Opening Title',
      'Main Event',
      'Welcome',
      'Thank You',
      'Session Title',
      'Worship Begins',
      'Prayer Time',
      'Offering',
      'Closing Prayer',
    ],
  },
  {
    category: 'Full Screen Titles',
    count: 120,
    kind: 'animated-title',
    uses: ['Event Countdown', 'Sermon Series', 'Song Title', 'Announcements', 'Sponsor Slides', 'Closing Credits'],
  },
  {
    category: 'Bible Verse Templates',
    count: 120,
    kind: 'animated-title',
    uses: ['Bible Verse', 'Reference', 'Translation', 'Scripture Reading', 'Verse Footer'],
  },
  {
    category: 'Worship Lyrics',
    count: 120,
    kind: 'animated-title',
    uses: ['Verse', 'Chorus', 'Bridge', 'Tag', 'Instrumental', 'Dual Language', 'Karaoke'],
  },
  {
    category: 'Corporate Titles',
    count: 110,
    kind: 'lower-third',
    uses: ['CEO Name', 'Presentation', 'Company Logo', 'Statistics', 'Product Launch', 'Webinar', 'Training'],
  },
  {
    category: 'Wedding Titles',
    count: 80,
    kind: 'animated-title',
    uses: ['Bride & Groom', 'Love Story', 'Ceremony', 'Reception', 'Family', 'Thank You', 'Anniversary'],
  },
  {
    category: "Children's Ministry",
    count: 60,
    kind: 'animated-title',
    uses: ['Bright Welcome', 'Kids Worship', 'Game Time', 'Memory Verse', 'Rainbow', 'Stars'],
  },
  {
    category: 'Christmas',
    count: 55,
    kind: 'animated-title',
    uses: ['Christmas Eve', 'Candlelight', 'Nativity', 'Carols', 'Advent'],
  },
  {
    category: 'Easter',
    count: 55,
    kind: 'animated-title',
    uses: ['Resurrection', 'Empty Tomb', 'Good Friday', 'Sunrise', 'Hope'],
  },
  {
    category: 'Thanksgiving',
    count: 55,
    kind: 'lower-third',
    uses: ['Gratitude', 'Harvest', 'Family', 'Blessing', 'Giving'],
  },
  {
    category: 'New Year',
    count: 55,
    kind: 'animated-title',
    uses: ['Countdown', 'Vision', 'Fresh Start', 'Celebration', 'Prayer'],
  },
  {
    category: 'Independence Day',
    count: 55,
    kind: 'lower-third',
    uses: ['Freedom', 'Honor', 'Community', 'Celebration', 'Service'],
  },
  {
    category: "Mother's Day",
    count: 55,
    kind: 'lower-third',
    uses: ['Honoring Mothers', 'Family', 'Blessing', 'Tribute', 'Welcome'],
  },
  {
    category: "Father's Day",
    count: 55,
    kind: 'lower-third',
    uses: ['Honoring Fathers', 'Family', 'Legacy', 'Tribute', 'Welcome'],
  },
  {
    category: 'Pastor Appreciation',
    count: 55,
    kind: 'lower-third',
    uses: ['Pastor Name', 'Thank You', 'Honor', 'Ministry', 'Legacy'],
  },
  {
    category: 'Church Anniversary',
    count: 55,
    kind: 'animated-title',
    uses: ['Anniversary', 'Legacy', 'Celebration', 'Vision', 'Milestone'],
  },
  {
    category: 'Harvest',
    count: 55,
    kind: 'animated-title',
    uses: ['Harvest Festival', 'Autumn', 'Community', 'Blessing', 'Offering'],
  },
];

const themes: readonly (readonly [name: string, color1: string, color2: string])[] = [
  ['Church', '#f6c85f', '#70a7ff'],
  ['Corporate', '#70a7ff', '#f8fbff'],
  ['Wedding', '#f8d7e6', '#f6c85f'],
  ['Christmas', '#42d392', '#ff4d5f'],
  ['Easter', '#f6c85f', '#f8fbff'],
  ['Dark', '#111722', '#70a7ff'],
  ['Light', '#f8fbff', '#42d392'],
  ['Luxury Gold', '#f6c85f', '#111722'],
  ['Blue Worship', '#70a7ff', '#8fb8ff'],
  ['Purple Worship', '#8b5cf6', '#f8fbff'],
  ['Technology', '#42d392', '#70a7ff'],
  ['Nature', '#42d392', '#f6c85f'],
  ['Ocean', '#70a7ff', '#42d392'],
  ['Sunset', '#ff7a90', '#f6c85f'],
  ['Royal', '#8b5cf6', '#f6c85f'],
  ['Black & Gold', '#05070b', '#f6c85f'],
  ['Monochrome', '#f8fbff', '#8b95a7'],
  ['Pastel', '#f8d7e6', '#8fb8ff'],
];

/** The first ones, so that a template keeps its layout and its shape when there are more of them. */
const [layouts, shapes] = [everyTitleLayout.slice(0, 18), titleShapes.slice(0, 18)];
const animations: readonly Motion[] = [
  'fade',
  'slide',
  'zoom',
  'flip-3d',
  'rotate',
  'bounce',
  'typewriter',
  'blur-in',
  'shimmer',
  'ken-burns',
  'pulse',
  'orbit',
];
const effects = [
  'glow',
  'shadow',
  'glass',
  'outline',
  'neon',
  'spotlight',
  'Light Sweep',
  'Sparkles',
  'Particle Reveal',
  'Smoke Reveal',
  'Glitch',
  'Soft Glow',
];

/** A ready-made title. Saved layers name it by its id. */
export type TitleTemplate = {
  readonly id: string;
  readonly name: string;
  readonly kind: TitleKind;
  readonly category: string;
  readonly recommendedUse: string;
  readonly theme: string;
  readonly layout: TitleLayout;
  readonly shape: TitleShape;
  /** The layer's motion. */
  readonly animation: Motion;
  readonly effect: string;
  readonly color1: string;
  readonly color2: string;
  /** Stands in the second line until the operator writes there. */
  readonly secondary: string;
  readonly difficulty: 'Easy' | 'Intermediate' | 'Advanced';
  /** What a search finds it by. */
  readonly tags: readonly string[];
  /** Its place in its category, from 1. */
  readonly variation: number;
};

const secondaryLines: Readonly<Record<TitleKind, string>> = {
  'lower-third': 'Title / subtitle / ministry detail',
  'animated-title': 'Editable subtitle, reference, or event detail',
};

/** Goes through a list again and again. */
function inTurn<T>(list: readonly T[], place: number): T {
  const item = list[place % list.length];
  if (item === undefined) throw new Error('An empty list has no turn');
  return item;
}

function difficultyOf(place: number): TitleTemplate['difficulty'] {
  if (place % 7 === 0) return 'Advanced';
  return place % 3 === 0 ? 'Intermediate' : 'Easy';
}

function templatesOf({ category, count, kind, uses }: TemplateCategory): TitleTemplate[] {
  // Each category starts somewhere else in the lists, so that its templates don't look like its neighbour's.
  const offset = category.length;
  return Array.from({ length: count }, (_, place) => {
    const [theme, color1, color2] = inTurn(themes, place + offset);
    const use = inTurn(uses, place);
    const layout = inTurn(layouts, place);
    const shape = inTurn(shapes, 3 * place + offset);
    const variation = place + 1;
    return {
      id: `${slugify(category)}-${slugify(use)}-${variation}`,
      name: `${use} ${layout} ${String(variation).padStart(2, '0')}`,
      kind,
      category,
      recommendedUse: use,
      theme,
      layout,
      shape,
      animation: inTurn(animations, place + uses.length),
      effect: inTurn(effects, place + offset),
      color1: shiftHue(color1, 7 * place),
      color2: shiftHue(color2, 11 * place),
      secondary: secondaryLines[kind],
      difficulty: difficultyOf(place),
      tags: [category, use, layout, shape, theme, inTurn(effects, place), kind],
      variation,
    };
  });
}

export function generateTitleTemplates(): readonly TitleTemplate[] {
  return titleTemplateCategories.flatMap(templatesOf);
}

export const titleTemplates = generateTitleTemplates();
