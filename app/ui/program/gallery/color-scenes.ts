import { defaultBackgroundRemoval } from '../../video/model/background-removal.ts';
import { type ColorGrade, defaultColorGrade } from '../../video/model/color-grade.ts';
import { type MasterEffectKind, masterEffectCatalog, newMasterEffect } from '../../video/model/effect-catalog.ts';
import type { Lut3D } from '../../video/model/lut.ts';
import type { MasterEffects } from '../model/effects.ts';
import type { ProgramState } from '../model/program-state.ts';
import greenWall from './green-wall.webm?inline';
import { composed, type Group, ground, kinds, type Shown, sample, sampleImage } from './scenes.ts';

export const graded = (change: Partial<ColorGrade>): ColorGrade => ({ ...defaultColorGrade(), ...change });

/** Red and blue change places. */
export const swappingLut: Lut3D = {
  name: 'Red for blue',
  size: 2,
  values: [0, 1, 2, 3, 4, 5, 6, 7].flatMap((corner) => [corner >> 2, (corner >> 1) & 1, corner & 1]),
  domainMin: [0, 0, 0],
  domainMax: [1, 1, 1],
  enabled: true,
  strength: 1,
};

/** A film stands in for the camera: somebody before a green wall. */
export const keyedCamera = sample('video-feed', {
  importedSource: greenWall,
  importedMediaType: 'video',
  effect: 'none',
  opacity: 100,
  captureRemoval: { ...defaultBackgroundRemoval(), mode: 'chroma', color: '#20b840' },
  colorGrade: graded({ temperature: 0.6 }),
});

const evening = ground({ importedSource: sampleImage, importedMediaType: 'image' });

export function mastered(
  masterEffects: Partial<MasterEffects>,
  layers = [evening, kinds['animated-title']],
): ProgramState {
  return { ...composed(layers), masterEffects: { bypass: false, items: [], ...masterEffects } };
}

export const chainOf = (...chain: readonly MasterEffectKind[]) => chain.map((kind) => newMasterEffect(kind, kind));

export const colorScenes: readonly Shown[] = [
  { name: 'Keyed camera', program: composed([evening, keyedCamera]) },
  {
    name: 'Graded title',
    program: composed([evening, { ...kinds['animated-title'], colorGrade: graded({ exposure: -0.5, tint: 1 }) }]),
  },
  {
    name: 'Master chain',
    program: mastered({
      items: chainOf('vignette', 'glow'),
      colorLayers: [
        { id: 'table', name: 'Table', enabled: true, kind: 'lut', lut: swappingLut },
        { id: 'grade', name: 'Grade', enabled: true, kind: 'grade', colorGrade: graded({ contrast: 1.3 }) },
      ],
    }),
  },
];

export const colorGroups: readonly Group[] = [
  { title: 'Color', scenes: colorScenes },
  {
    title: 'Master effects',
    scenes: masterEffectCatalog.map(({ kind, label }) => ({
      name: label,
      program: mastered({ items: chainOf(kind) }),
    })),
  },
];
