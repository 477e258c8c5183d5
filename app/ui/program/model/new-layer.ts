import type { CompositeLayer, CompositeLayerKind } from './layer.ts';
import { layerKindDefaults } from './layer-defaults.ts';
import { normalizeQuiz } from './quiz.ts';
import { defaultScoreboard } from './scoreboard.ts';
import { defaultTimer, type TimerState } from './timer.ts';

/** In place of a camera's id: the layer shows a shared screen or window. */
export const SCREEN_DEVICE = 'screen';

export const isScreenCapture = ({ kind, deviceId }: CompositeLayer): boolean =>
  kind === 'video-feed' && deviceId === SCREEN_DEVICE;

/** Only these take a LUT and a key. A background that was a camera once may still carry them. */
export const isCapture = ({ kind, deviceId }: CompositeLayer): boolean =>
  kind === 'video-feed' || (kind === 'background' && Boolean(deviceId));

/** A copy of a layer goes on showing the capture of the layer that it was made from. */
export const captureIdOf = ({ captureSourceId, id }: CompositeLayer): string => captureSourceId ?? id;

/** The clock of a game waits for the referee, not for TAKE. */
export const waitingCountdown: TimerState = { ...defaultTimer(), startOnTake: false };

/** What quizzes and scoreboards keep count with. */
export function liveStateExtras(kind: CompositeLayerKind): Pick<CompositeLayer, 'quiz' | 'scoreboard' | 'timer'> {
  if (kind === 'quiz') {
    return { quiz: normalizeQuiz(undefined), timer: { ...waitingCountdown, widthPercent: 80, heightPercent: 70 } };
  }
  return kind === 'scoreboard' ? { scoreboard: defaultScoreboard, timer: waitingCountdown } : {};
}

export function layerOfKind(kind: CompositeLayerKind, id: string): CompositeLayer {
  return { ...layerKindDefaults[kind], ...liveStateExtras(kind), id, kind, enabled: true };
}
