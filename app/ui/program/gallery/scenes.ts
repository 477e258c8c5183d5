import { layerEffectCategories } from '../../library/model/layer-effects.ts';
import { proceduralBackgroundPresets, proceduralShaderParams } from '../../library/model/procedural-backgrounds.ts';
import type { Cue } from '../../queue/model/cue.ts';
import { songPage } from '../../queue/model/song-lines.ts';
import { starterPsalm, starterSong } from '../../queue/model/starter.ts';
import { backgroundStyleLabels } from '../model/background-styles.ts';
import type { CompositionTransport } from '../model/composition.ts';
import type { CompositeLayer } from '../model/layer.ts';
import { imageMasks } from '../model/layer-choices.ts';
import { layerKindDefaults } from '../model/layer-defaults.ts';
import { type CompositeLayerKind, layerKindLabel } from '../model/layer-kinds.ts';
import { motionLabels } from '../model/motion.ts';
import { defaultProgramState, type ProgramState } from '../model/program-state.ts';
import { normalizeQuiz } from '../model/quiz.ts';
import { defaultScoreboard } from '../model/scoreboard.ts';
import { starterCompositeLayers } from '../model/starter.ts';
import { defaultTimer } from '../model/timer.ts';
import { titleLayouts, titleShapes } from '../model/title-looks.ts';

export type Shown = { readonly name: string; readonly program: ProgramState };
export type Group = { readonly title: string; readonly scenes: readonly Shown[] };

let made = 0;

/** A layer as it comes new, with what is to be seen of it. */
export function sample(kind: CompositeLayerKind, change: Partial<CompositeLayer> = {}): CompositeLayer {
  made += 1;
  return { ...layerKindDefaults[kind], id: `sample-${made}`, kind, enabled: true, ...change };
}

export const ground = (change: Partial<CompositeLayer> = {}): CompositeLayer =>
  sample('background', { motion: 'none', effect: 'none', backgroundStyle: 'aurora', opacity: 100, ...change });

/** Paused at five seconds, unless it has another time: two looks at it show the same. */
export function composed(
  layers: readonly CompositeLayer[],
  transport: CompositionTransport = { playing: false, position: 5, startedAt: 0 },
): ProgramState {
  const cue: Cue = {
    id: `cue-${layers[0]?.id}`,
    label: 'M01',
    type: 'media',
    title: 'Sample',
    reference: '',
    content: '',
    accent: '#70a7ff',
    composition: { name: 'Sample', layers, duration: 30, loop: true, transport },
  };
  return { ...defaultProgramState, cue };
}

/** An image without a file: a window in the evening light. */
export const sampleImage = `data:image/svg+xml,${encodeURIComponent(
  `<svg xmlns="http://www.w3.org/2000/svg" width="1200" height="800"><defs><linearGradient id="a" x2="0" y2="1"><stop stop-color="#29406b"/><stop offset=".55" stop-color="#e98a6a"/><stop offset="1" stop-color="#f6c85f"/></linearGradient></defs><rect width="1200" height="800" fill="url(#a)"/><circle cx="600" cy="560" r="130" fill="#fff2c7"/><path d="M0 620 300 470 560 640 820 500 1200 660V800H0Z" fill="#1c2538"/><path d="M0 700 400 600 760 720 1200 610V800H0Z" fill="#0e1422"/></svg>`,
)}`;

const image = { importedSource: sampleImage, importedMediaType: 'image' } as const;
const quiz = normalizeQuiz({
  title: 'Bible quiz',
  items: [{ id: '1', question: 'Who sent out a dove to look for dry land?', answer: 'Noah', seconds: 20 }],
  elapsedMs: 8000,
});
const quizBox = { ...defaultTimer(), widthPercent: 80, heightPercent: 70 };
const board = { ...defaultScoreboard, home: { ...defaultScoreboard.home, name: 'Eagles', score: 12 } };
const clock = { ...defaultTimer(), elapsedMs: 72_000 };

/** One of each kind, as the operator first sees it. */
export const kinds: Readonly<Record<CompositeLayerKind, CompositeLayer>> = {
  'animated-title': sample('animated-title', { titleSecondary: 'Sunday morning at ten' }),
  'lower-third': sample('lower-third', { content: 'Ruth Miller', titleSecondary: 'Worship leader' }),
  countdown: sample('countdown', { timer: clock }),
  timer: sample('timer', { timer: { ...clock, mode: 'stopwatch', background: true, appearance: 'panel' } }),
  quiz: sample('quiz', { quiz, timer: quizBox }),
  scoreboard: sample('scoreboard', { scoreboard: board, timer: clock }),
  element: sample('element'),
  image: sample('image', { ...image, mediaFrame: undefined, imageFit: 'cover', imageMask: 'rounded', shadow: 64 }),
  background: ground({ effect: 'spotlight' }),
  video: sample('video'),
  'video-feed': sample('video-feed'),
  'web-link': sample('web-link'),
};

const over = (layer: CompositeLayer): readonly CompositeLayer[] =>
  layer.kind === 'background' ? [layer] : [ground({ backgroundStyle: 'mesh' }), layer];
const running: CompositionTransport = { playing: true, position: 0, startedAt: Date.now() };
const title = (change: Partial<CompositeLayer>): CompositeLayer =>
  sample('animated-title', { effect: 'none', titleAccent: '#70a7ff', titleSecondary: 'Sunday at ten', ...change });

const categories = [...new Map(proceduralBackgroundPresets.map((preset) => [preset.category, preset])).values()];
const shaders = categories.map((preset) =>
  ground({
    name: preset.category,
    backgroundStyle: 'procedural',
    proceduralShaderStyle: preset.shaderStyle,
    proceduralParams: proceduralShaderParams(preset),
  }),
);

const stripes = `data:image/svg+xml,${encodeURIComponent(
  `<svg xmlns="http://www.w3.org/2000/svg" width="1920" height="1080"><pattern id="a" width="48" height="48" patternUnits="userSpaceOnUse" patternTransform="rotate(30)"><path d="M0 0H48V48H0Z" fill="#101b33"/><path d="M0 0H24V48H0Z" fill="#3d6ae0"/></pattern><path d="M0 0H1920V1080H0Z" fill="url(#a)"/></svg>`,
)}`;

/** Over sharp lines, where a blur can be seen. */
export const glassScenes: readonly Shown[] = Object.entries({
  'Glass layout': title({ titleLayout: 'Glass' }),
  'Luxury Gold': title({ titleLayout: 'Luxury Gold' }),
  'Rounded Rectangle, turned': title({ titleShape: 'Rounded Rectangle', rotate: -8 }),
  'Lower third': { ...kinds['lower-third'], effect: 'glass' },
  Element: sample('element', { content: 'Communion', effect: 'glass' }),
  Countdown: { ...kinds.countdown, effect: 'glass' },
}).map(([name, layer]) => ({ name, program: composed([ground({ ...image, importedSource: stripes }), layer]) }));

export const groups: readonly Group[] = [
  {
    title: 'Words',
    scenes: [
      { name: 'Song', program: { ...defaultProgramState, cue: songPage(starterSong, 0, 4) } },
      { name: 'Scripture', program: { ...defaultProgramState, cue: starterPsalm } },
      {
        name: 'Song over a moving background',
        program: { ...defaultProgramState, cue: songPage(starterSong, 0, 4), programBackground: shaders[0] ?? null },
      },
      ...shaders.slice(1).map((layer) => ({
        name: `Song over ${layer.name}`,
        program: { ...defaultProgramState, cue: songPage(starterSong, 0, 4), programBackground: layer },
      })),
      { name: 'Starter composition', program: composed(starterCompositeLayers, running) },
      {
        name: 'Glass over a moving background',
        program: composed([...shaders.slice(2, 3), title({ titleLayout: 'Glass', duration: 30 })], running),
      },
    ],
  },
  {
    title: 'Layer kinds',
    scenes: Object.values(kinds).map((layer) => ({ name: layerKindLabel(layer.kind), program: composed(over(layer)) })),
  },
  {
    title: 'Backgrounds',
    scenes: Object.entries(backgroundStyleLabels).map(([backgroundStyle, name]) => ({
      name,
      program: composed([ground({ backgroundStyle }), title({})]),
    })),
  },
  {
    title: 'Moving backgrounds',
    scenes: shaders.map((layer) => ({ name: layer.name, program: composed([layer], running) })),
  },
  {
    title: 'Title layouts',
    scenes: titleLayouts.map((titleLayout) => ({ name: titleLayout, program: composed(over(title({ titleLayout }))) })),
  },
  {
    title: 'Title shapes',
    scenes: titleShapes.map((titleShape) => ({ name: titleShape, program: composed(over(title({ titleShape }))) })),
  },
  {
    title: 'Lower thirds',
    scenes: titleShapes.slice(0, 8).map((titleShape) => ({
      name: titleShape,
      program: composed(over({ ...kinds['lower-third'], titleShape, titleAccent: '#f6c85f' })),
    })),
  },
  { title: 'Glass', scenes: glassScenes },
  {
    title: 'Elements',
    scenes: ['Cross', 'Dove', 'Bible', 'Crown', 'Flame', 'Communion', 'Water', 'Palm', 'Star'].map((content) => ({
      name: content,
      program: composed(over(sample('element', { content }))),
    })),
  },
  {
    title: 'Image masks',
    scenes: Object.entries(imageMasks).map(([mask, name]) => ({
      name,
      program: composed(over({ ...kinds.image, id: `mask-${mask}`, imageMask: mask as CompositeLayer['imageMask'] })),
    })),
  },
  {
    title: 'Motions',
    scenes: Object.entries(motionLabels).map(([motion, name]) => ({
      name,
      program: composed(over(title({ motion })), running),
    })),
  },
  {
    title: 'Effects',
    scenes: [
      ...(layerEffectCategories[0]?.effects ?? []),
      ...layerEffectCategories.slice(1).flatMap(({ effects }) => effects.slice(0, 1)),
    ].map((effect) => ({
      name: effect,
      program: composed(
        [ground({ backgroundStyle: 'mesh', effect: effect === 'none' ? 'none' : effect }), title({ effect })],
        running,
      ),
    })),
  },
];
