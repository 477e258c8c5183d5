// The motion backgrounds. Words stand in the middle of them: the light keeps to the edges.
import { glow, haze, hills, motes, rays, sky, veil, water } from './strokes.mjs';

/** @typedef {{ key: string, name: string, collection: string, strokes: () => import('./strokes.mjs').Stroke[] }} Scene */

const stars = (above = 1) => motes(['#ffffff', '#bcd0ff'], { count: 260, size: 0.002, gain: 0.6, above });

/** What comes with the program. @type {readonly Scene[]} */
export const shippedScenes = [
  {
    key: '01-still-water',
    name: 'Still Water',
    collection: 'Calm',
    // sky comes first because it replaces the light, and water last because it overwrites the rows
    // from 259 on (0.72 × 360) with a dimmed mirror of those above. The glow is centred on that
    // horizon.
    strokes: () => [
      sky('#040b1e', '#0a2144', '#1d4a70', '#1d4a70'),
      stars(0.5),
      haze('#3f7fa8', { seed: 3, y: 0.55, high: 0.22, gain: 0.4, flat: 4 }),
      glow('#ffd2a0', { x: 0.72, y: 0.72, wide: 0.5, high: 0.09, gain: 0.35, wander: 0.005 }),
      water(0.72),
    ],
  },
  {
    key: '02-morning-hills',
    name: 'Morning Hills',
    collection: 'Calm',
    // Ridges go from the farthest to the nearest, since each wipes out what it covers. The first,
    // around 0.73, hides the lower part of the glow centred at the same height.
    strokes: () => [
      sky('#111838', '#35305e', '#94566a', '#c0764e'),
      haze('#d98a78', { seed: 8, y: 0.5, high: 0.22, gain: 0.2, flat: 4 }),
      glow('#ffc880', { x: 0.25, y: 0.73, wide: 0.35, high: 0.14, gain: 0.8, wander: 0.005 }),
      hills('#553a5c', '#70485a', { seed: 2, y: 0.73, height: 0.09 }),
      hills('#2f2548', '#4c3450', { seed: 5, y: 0.81, height: 0.11 }),
      hills('#12122a', '#211b34', { seed: 9, y: 0.91, height: 0.11 }),
    ],
  },
  {
    key: '03-deep-blue',
    name: 'Deep Blue',
    collection: 'Calm',
    // The source lies 0.45 above the picture, so the light has already faded to exp(-0.45 / 0.36),
    // about 0.29, at the top edge. A gain of 2 brings it back to 0.57.
    strokes: () => [
      sky('#06375a', '#041d3c', '#020818'),
      rays('#5cc4e8', { x: 0.62, y: -0.45, reach: 0.36, gain: 2 }),
      motes(['#9fe0ff'], { count: 90, size: 0.006, gain: 0.18, rise: 0.15 }),
    ],
  },
  {
    key: '04-golden-light',
    name: 'Golden Light',
    collection: 'Worship',
    // In one turn a speck travels at most 0.08 of the height up and 0.05 of the width to the
    // right. It is dark at both ends, which hides the jump back.
    strokes: () => [
      sky('#2c1808', '#1a0d06', '#0b0504'),
      rays('#ffb456', { x: 0.02, y: -0.25, reach: 0.42, gain: 1.7 }),
      haze('#a8642a', { seed: 4, y: 0.2, high: 0.6, gain: 0.12 }),
      motes(['#ffd79a'], { count: 140, size: 0.006, gain: 0.5, rise: 0.08, drift: 0.05 }),
    ],
  },
  {
    key: '05-violet-haze',
    name: 'Violet Haze',
    collection: 'Worship',
    // The banks are centred on the bottom and top edges. Halfway up, the lower one is down to
    // exp(-1), or 0.22 of its 0.6, which keeps the middle dim.
    strokes: () => [
      sky('#0d0822', '#140a30', '#0a061c'),
      haze('#7a3cd8', { seed: 11, y: 1, high: 0.5, gain: 0.6 }),
      haze('#d8489a', { seed: 21, y: 0, high: 0.36, gain: 0.3 }),
      motes(['#e6c8ff'], { count: 70, size: 0.005, gain: 0.4, rise: 0.1 }),
    ],
  },
  {
    key: '06-silk',
    name: 'Silk',
    collection: 'Worship',
    // A negative slope lifts the band to the right: before its wave, the first runs from 0.92 down
    // the picture to 0.72. The phases keep the three waves from moving as one.
    strokes: () => [
      sky('#050a1c', '#081430', '#050a1c'),
      glow('#2848b0', { x: 0.1, y: 0.05, wide: 0.7, gain: 0.2 }),
      veil('#3a78ff', { y: 0.82, slope: -0.2, height: 0.06, trail: 0.07, hem: 0.002, gain: 0.4 }),
      veil('#30c8d8', { y: 0.88, slope: -0.1, height: 0.07, trail: 0.05, hem: 0.002, gain: 0.3, phase: 0.3 }),
      veil('#8a5cff', { y: 0.92, slope: -0.3, height: 0.05, trail: 0.09, hem: 0.002, gain: 0.35, phase: 0.62 }),
    ],
  },
  {
    key: '07-candlelight',
    name: 'Candlelight',
    collection: 'Prayer',
    // The glow's centre is below the picture, so only its upper part shows. An edge of 0.14 makes
    // the small specks discs, while 0.4 blurs the larger, fainter ones.
    strokes: () => [
      sky('#080403', '#140804', '#2a1206'),
      glow('#d8681c', { x: 0.5, y: 1.1, wide: 1, high: 0.35, gain: 0.22 }),
      motes(['#ffa040', '#ff7a28', '#ffc878'], { count: 46, size: 0.1, gain: 0.2, edge: 0.14, rise: 0.04, below: 0.7 }),
      motes(['#ffb860'], { count: 13, size: 0.2, gain: 0.04, edge: 0.4, drift: 0.04 }),
    ],
  },
  {
    key: '08-night-watch',
    name: 'Night Watch',
    collection: 'Prayer',
    // motes seeds its dice with the count, so the 31 bright stars don't land on the 260 faint
    // ones, and a new count rearranges them. The hills follow, to cover stars that lie low.
    strokes: () => [
      sky('#03040e', '#070c22', '#14244a'),
      haze('#4a5cb0', { seed: 17, y: 0.3, high: 0.4, gain: 0.2 }),
      stars(),
      motes(['#ffffff', '#ffe2b8'], { count: 31, size: 0.005, gain: 1.2, above: 0.8 }),
      hills('#0a1228', '#101c38', { seed: 12, y: 0.86, height: 0.08 }),
      hills('#03050e', '#050914', { seed: 3, y: 0.94, height: 0.08 }),
    ],
  },
  {
    key: '09-northern-lights',
    name: 'Northern Lights',
    collection: 'Prayer',
    // The opposite slopes make the bands cross, at about two thirds of the width if their waves
    // are left out. Folds of 0.35 vary the brightness between 0.65 and 1.35 times.
    strokes: () => [
      sky('#030614', '#04121f', '#062028'),
      stars(),
      veil('#7a4ce0', { y: 0.22, slope: 0.25, height: 0.05, trail: 0.2, hem: 0.04, gain: 0.3, folds: 0.3, phase: 0.4 }),
      veil('#2ce0a0', { y: 0.3, slope: -0.25, height: 0.06, trail: 0.12, hem: 0.016, gain: 0.42, folds: 0.35 }),
      hills('#02080c', '#04121a', { seed: 7, y: 0.9, height: 0.1 }),
    ],
  },
  {
    key: '10-embers',
    name: 'Embers',
    collection: 'Celebration',
    // The place a speck is given is the middle of its path, where it is brightest. With a rise of
    // 0.6, a near one at 0.9 starts unseen at 1.2 and ends at 0.6.
    strokes: () => [
      sky('#0a0305', '#1c0608', '#3a0c08'),
      haze('#f0501c', { seed: 6, y: 1.1, high: 0.42, gain: 0.8 }),
      motes(['#ffb050', '#ff7030'], { count: 170, size: 0.007, gain: 1.6, rise: 0.6, drift: 0.15, below: 0.2 }),
      motes(['#ff7a30'], { count: 14, size: 0.05, gain: 0.12, edge: 0.5, rise: 0.7, drift: 0.2 }),
    ],
  },
  {
    key: '11-festival',
    name: 'Festival',
    collection: 'Celebration',
    // The phase of 0.4 keeps the two corners from wandering and breathing in step. Colours are
    // dealt in turn, so 52 specks give 13 of each.
    strokes: () => [
      sky('#12082c', '#0c0a2a', '#180828'),
      glow('#e02890', { x: 0.05, y: 0.95, wide: 0.6, gain: 0.3, wander: 0.08 }),
      glow('#1c88f0', { x: 0.95, y: 0.05, wide: 0.6, gain: 0.3, wander: 0.08, phase: 0.4 }),
      motes(['#ff58b0', '#48b0ff', '#ffc060', '#9a68ff'], { count: 52, size: 0.1, gain: 0.12, edge: 0.12, rise: 0.16 }),
    ],
  },
  {
    key: '12-risen',
    name: 'Risen',
    collection: 'Celebration',
    // Rays are dark close to their source, with only 0.22 of their strength left at a distance of
    // 0.1, and the glow fills that gap. The ridge comes last, to cover the source.
    strokes: () => [
      sky('#0c1c44', '#20386a', '#6a5068'),
      rays('#ffc878', { x: 0.5, y: 1.02, reach: 0.3, gain: 1.5 }),
      glow('#ffd898', { x: 0.5, y: 0.98, wide: 0.36, high: 0.16, gain: 1.2, wander: 0.004 }),
      motes(['#ffe8c0'], { count: 80, size: 0.005, gain: 0.5, rise: 0.2 }),
      hills('#141428', '#1c1830', { seed: 15, y: 0.94, height: 0.06 }),
    ],
  },
];

/** What the service offers for download. Raise the version with every change. */
export const seasonsPack = {
  id: 'seasons',
  name: 'Seasons',
  version: 1,
  /** @type {readonly Scene[]} */
  scenes: [
    {
      key: '13-first-snow',
      name: 'First Snow',
      collection: 'Seasons',
      // A negative rise makes the specks fall. They come after the hills, or the ridges would wipe
      // them out; the large flakes fall twice as fast, as nearer ones would.
      strokes: () => [
        sky('#081226', '#16294a', '#34507a'),
        hills('#28406a', '#3c5680', { seed: 4, y: 0.84, height: 0.07 }),
        hills('#4c6690', '#30446a', { seed: 19, y: 0.94, height: 0.05 }),
        motes(['#ffffff'], { count: 320, size: 0.006, gain: 0.7, rise: -0.35, drift: 0.08 }),
        motes(['#ffffff'], { count: 24, size: 0.028, gain: 0.12, rise: -0.7, drift: 0.15 }),
      ],
    },
    {
      key: '14-spring-grove',
      name: 'Spring Grove',
      collection: 'Seasons',
      // Without a rise, the large discs stay centred in the top 0.35. The small specks drift left,
      // against them.
      strokes: () => [
        sky('#12361c', '#0a2416', '#04120c'),
        rays('#d8f080', { x: 0.9, y: -0.3, reach: 0.36, gain: 1.2 }),
        motes(['#a8e060', '#f0f0a0'], { count: 38, size: 0.09, gain: 0.09, edge: 0.2, drift: 0.04, above: 0.35 }),
        motes(['#f8ffc8'], { count: 81, size: 0.005, gain: 0.4, rise: 0.06, drift: -0.1 }),
      ],
    },
    {
      key: '15-harvest-evening',
      name: 'Harvest Evening',
      collection: 'Seasons',
      // The ridge precedes the water so that it is mirrored too. Its mist has its own colour and
      // adds only about 2 percent at the waterline, 0.03 below the crest: it stays a silhouette.
      strokes: () => [
        sky('#1c0c18', '#4a1c1c', '#a04c1c', '#a04c1c'),
        haze('#e08030', { seed: 27, y: 0.55, high: 0.25, gain: 0.3, flat: 4 }),
        glow('#ffc060', { x: 0.3, y: 0.78, wide: 0.3, high: 0.1, gain: 0.9, wander: 0.005 }),
        hills('#2c1010', '#2c1010', { seed: 22, y: 0.76, height: 0.04 }),
        water(0.79),
      ],
    },
  ],
};
