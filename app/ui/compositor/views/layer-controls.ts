import type { ComponentType } from 'react';
import type { CompositeLayer } from '../../program/model/layer.ts';
import type { CompositeLayerKind } from '../../program/model/layer-kinds.ts';
import { QuizLayerPanel, TimerLayerPanel } from '../../program/views/layer-panels.tsx';
import { ScoreboardWithLogos } from './uploads/scoreboard-with-logos.tsx';

/** What the operator works a kind with during the service. `null`: it only stands there. */
export const layerControls: Readonly<
  Record<CompositeLayerKind, ComponentType<{ readonly layer: CompositeLayer }> | null>
> = {
  'web-link': null,
  quiz: QuizLayerPanel,
  scoreboard: ScoreboardWithLogos,
  countdown: TimerLayerPanel,
  timer: TimerLayerPanel,
  'animated-title': null,
  background: null,
  element: null,
  image: null,
  'lower-third': null,
  video: null,
  'video-feed': null,
};
