import { sameContent } from '../../../shared/keep.ts';
import type { Cue } from '../../queue/model/cue.ts';
import type { CompositeLayer } from './layer.ts';
import { hasClock, layerTimer } from './layer-kinds.ts';
import { normalizeQuiz, startQuiz } from './quiz.ts';
import { startTimer } from './timer.ts';

/** Starts a quiz or a clock that waits for its TAKE. Every other layer stays as it is. */
export function startLayerOnTake(layer: CompositeLayer, now: number): CompositeLayer {
  if (layer.kind === 'quiz') {
    const quiz = normalizeQuiz(layer.quiz);
    return quiz.startOnTake && quiz.startedAt === null ? { ...layer, quiz: startQuiz(quiz, now) } : layer;
  }
  if (!hasClock(layer) || (layer.kind === 'scoreboard' && !layer.timer)) return layer;
  const timer = layerTimer(layer);
  const counts = timer.mode === 'countdown' || timer.mode === 'stopwatch';
  return timer.startOnTake && counts && timer.startedAt === null ? { ...layer, timer: startTimer(timer, now) } : layer;
}

const startOf = ({ kind, quiz, timer }: CompositeLayer): number | null =>
  (kind === 'quiz' ? quiz?.startedAt : timer?.startedAt) ?? null;

/** As it runs on Program, when Preview changed nothing of its clock; else started now. */
function retimed(layer: CompositeLayer, onAir: CompositeLayer | undefined, now: number): CompositeLayer {
  const startedAt = onAir ? startOf(onAir) : null;
  if (onAir && startedAt !== null) {
    const running = startLayerOnTake(layer, startedAt);
    if (sameContent(running.timer, onAir.timer) && sameContent(running.quiz, onAir.quiz)) return running;
  }
  return startLayerOnTake(layer, now);
}

/**
 * The cue with its clocks started, and its composition with a time of its own, so that every window shows the same
 * moment. What runs already goes on: a second TAKE restarts neither a countdown nor a title.
 */
export function retimeLayersOnTake(cue: Cue, onAir: Cue | undefined, now: number): Cue {
  if (!cue.composition) return cue;
  const before = onAir?.id === cue.id ? onAir.composition : undefined;
  const layers = cue.composition.layers.map((layer) =>
    retimed(
      layer,
      before?.layers.find(({ id, kind }) => id === layer.id && kind === layer.kind),
      now,
    ),
  );
  const composition = { ...cue.composition, layers };
  const goesOn = before?.transport && sameContent({ ...composition, transport: before.transport }, before);
  const fresh = { playing: true, position: 0, startedAt: now };
  return {
    ...cue,
    composition: { ...composition, transport: composition.transport ?? (goesOn ? before.transport : fresh) },
  };
}
