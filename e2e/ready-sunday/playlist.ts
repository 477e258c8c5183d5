import { videoBackgroundLayer } from '../../app/ui/library/model/live-background-layer.ts';
import type { CompositeLayer } from '../../app/ui/program/model/layer.ts';
import { layerOfKind } from '../../app/ui/program/model/new-layer.ts';
import { defaultTimer } from '../../app/ui/program/model/timer.ts';
import type { Playlist } from '../../app/ui/queue/model/cue.ts';
import { longerService } from '../longer-service.ts';

const LOOP_SECONDS = 600;

/** A motion background that ships with the program. */
export const loops = {
  hills: { name: 'Morning Hills', url: '/shared-backgrounds/02-morning-hills.mp4' },
  silk: { name: 'Silk', url: '/shared-backgrounds/06-silk.mp4' },
  candles: { name: 'Candlelight', url: '/shared-backgrounds/07-candlelight.mp4' },
  risen: { name: 'Risen', url: '/shared-backgrounds/12-risen.mp4' },
} as const;

const words = (content: string, more: Partial<CompositeLayer>): CompositeLayer => ({
  ...layerOfKind('animated-title', `words-${content.length}`),
  ...{ name: content, content, duration: LOOP_SECONDS, color: '#f8fbff', fontFamily: 'Inter', fontSize: 92 },
  ...{ motion: 'none', effect: 'shadow', depth: 0 },
  ...more,
});

const opener: readonly CompositeLayer[] = [
  { ...videoBackgroundLayer(loops.hills), id: 'opener-hills', name: 'Morning Hills', duration: 20 },
  words('Welcome to Grace', { id: 'opener-title', start: 1, duration: 12, y: -10, fontSize: 120, motion: 'fade' }),
  words('Sunday, 10:30', { id: 'opener-time', start: 4, duration: 16, y: 10, fontSize: 56, color: '#f6c85f' }),
];

/** What lies on the Compositor's table, by the names of a project. */
export const openerOnTheTable = {
  compositeLayers: opener,
  compositionName: 'Sunday Opener',
  timelineLength: 20,
  selectedCompositeLayerId: 'opener-title',
};

/** What stands on pictures of its own, by the cue's title: a loop, and what lies over it. */
const pictures: Readonly<Record<string, readonly [keyof typeof loops, ...CompositeLayer[]]>> = {
  Welcome: [
    'hills',
    words('Welcome', { y: -16, fontSize: 120 }),
    {
      ...layerOfKind('countdown', 'until-we-begin'),
      ...{ content: 'We begin in', duration: LOOP_SECONDS, y: 12, fontSize: 84 },
      timer: { ...defaultTimer(), appearance: 'clean' },
    },
  ],
  Sermon: [
    'candles',
    words('Rest for the Weary', { y: -6, fontSize: 112 }),
    words('Pastor Miriam Okoye', { y: 12, fontSize: 50, color: '#f6c85f' }),
  ],
  Farewell: ['risen', words('Go in peace', { y: -12, fontSize: 120 })],
};

/** The longer service, with pictures behind its titles. */
export const playlist: Playlist = {
  ...longerService,
  cues: longerService.cues.map((cue) => {
    const [loop, ...layers] = pictures[cue.title] ?? [];
    if (!loop) return cue;
    const background = { ...videoBackgroundLayer(loops[loop]), id: `behind-${cue.id}`, duration: LOOP_SECONDS };
    const composition = { name: cue.title, layers: [background, ...layers], duration: LOOP_SECONDS, loop: true };
    return { ...cue, composition };
  }),
};
