/** @typedef {{ readonly kind: string; readonly [field: string]: unknown }} Layer */

/** Seconds. */
export const LENGTH = 40;
const LAYERS = 40;

const kinds = ['animated-title', 'image', 'element', 'lower-third', 'animated-title', 'image', 'element'];
const words = ['Welcome home', 'Sunday at ten', 'Grace and peace', 'Youth night', 'Coffee is served', 'Join a group'];
const symbols = ['Cross', 'Dove', 'Flame', 'Crown', 'Bible'];
const photos = ['02-morning-hills', '04-golden-light', '07-candlelight', '09-northern-lights', '12-risen'];

/**
 * Forty layers with two hundred keyframes: a moving background, a countdown, and 38 titles, photos, symbols and lower
 * thirds that travel, grow, turn and fade. Each keeps the motion, effect, blend and shadow that a new one comes with.
 * @param {readonly Layer[]} made One of each kind, as the console makes it.
 * @param {number} stay Seconds for which each of the 38 shows.
 */
export function crowd(made, stay) {
  /** @param {string} kind @param {number} index @param {object} own @param {[string, number, number][]} keys */
  const layer = (kind, index, own, keys) => ({
    ...made.findLast((one) => one.kind === kind),
    id: `crowd-${index}`,
    name: `Layer ${index}`,
    start: 0,
    duration: LENGTH,
    ...own,
    keyframes: keys.map(([parameter, time, value], key) => ({ id: `key-${index}-${key}`, parameter, time, value })),
  });

  const travellers = Array.from({ length: LAYERS - 2 }, (_, index) => {
    const kind = kinds[index % kinds.length] ?? '';
    const start = Math.round((4 * index * (LENGTH - stay)) / (LAYERS - 3)) / 4;
    const [x, y] = [((index * 29) % 70) - 35, ((index * 17) % 64) - (kind === 'lower-third' ? 56 : 32)];
    const scale = kind === 'image' ? 24 : 55 + (index % 4) * 10;
    const content = kind === 'element' ? symbols[index % symbols.length] : words[index % words.length];
    const photo = {
      importedSource: `/shared-backgrounds/${photos[index % photos.length]}.jpg`,
      importedMediaType: 'image',
    };
    /** @type {[string, number, number][]} */
    const courses = [
      ['x', x - 8, x + 8],
      ['scale', 0.8 * scale, 1.2 * scale],
      ['y', y + 6, y - 6],
      ['rotate', -12, 12],
      ['opacity', 40, 100],
    ];
    // Two or three each, under way all the time: no layer ever rests.
    /** @type {[string, number, number][]} */
    const keys = [0, 1, 2]
      .slice(index % 2 === 0 || index < 8 ? 0 : 1)
      .flatMap((step) => courses.slice((index + step) % courses.length).slice(0, 1))
      .flatMap(([parameter, from, to]) => [
        [parameter, start, from],
        [parameter, start + stay, to],
      ]);
    return layer(
      kind,
      index + 1,
      { start, duration: stay, x, y, scale, content, ...(kind === 'image' && photo) },
      keys,
    );
  });

  return [
    layer('background', 0, {}, []),
    ...travellers,
    layer('countdown', LAYERS - 1, { scale: 60 }, [
      ['y', 0, 36],
      ['y', LENGTH, 28],
    ]),
  ];
}

/** Turns around its upright axis in place of its first course. @param {any} layer @param {number} index */
export function tiltEachFifth({ keyframes }, index) {
  if (index % 5 !== 1) return {};
  const [from, to, ...others] = keyframes;
  return {
    keyframes: [{ ...from, parameter: 'rotateY', value: -30 }, { ...to, parameter: 'rotateY', value: 30 }, ...others],
  };
}
