import { Refusal } from '../../../shared/refusal.ts';
import type { RemoteCommand, RemoteCommandType } from '../../../shared/remote-command.ts';
import { layerOfKind } from '../../program/model/new-layer.ts';
import { applyQuizAction, normalizeQuiz, type QuizState, selectQuizItem } from '../../program/model/quiz.ts';
import { bumpScore, type ScoreboardState } from '../../program/model/scoreboard.ts';
import {
  applyScoreboardClockActionEverywhere,
  setScoreboardCountdown,
  updateQuizEverywhere,
  updateScoreboardEverywhere,
} from '../../program/operations/live-actions.ts';
import { type CommandTable, stillThere } from '../../shell/model/remote-area.ts';
import type { Moment, Outcome } from '../../shell/operation.ts';
import type { State } from '../../state.ts';
import { quizzesOf, scoreboardsOf } from '../model/live-view.ts';
import { remoteLayerDuration, withLayerAdded, withLayerAddedAndSelected } from './add-layer.ts';

/** Quizzes and scoreboards of the layer preview. Questions, scores and clocks go on air at once; words wait for TAKE. */
export function gameCommands(
  state: State,
  moment: Moment,
): CommandTable<Extract<RemoteCommandType, `${'quiz' | 'scoreboard'}.${string}`>, Outcome> {
  const place = { in: 'layer-mode' } as const;
  const board = (id: string) => stillThere(scoreboardsOf(state.program), id, 'Scoreboard is no longer available');

  function seenQuiz({ id, expected }: RemoteCommand<'quiz.control' | 'quiz.select'>): QuizState {
    const quiz = normalizeQuiz(stillThere(quizzesOf(state.program), id, 'Q&A is no longer available').quiz);
    if (expected !== String(quiz.index)) throw new Refusal('Question changed; refresh before controlling it');
    return quiz;
  }

  return {
    'quiz.add': () => ({ state: withLayerAdded(state, layerOfKind('quiz', moment.newId('quiz'))) }),
    'quiz.control'(command) {
      seenQuiz(command);
      const act = (quiz: QuizState) => applyQuizAction(quiz, command.value, moment.now);
      return updateQuizEverywhere(state, moment, command.id, act, true, place);
    },
    'quiz.select'(command) {
      if (command.value >= seenQuiz(command).items.length) throw new Refusal('Question is no longer available');
      const select = (quiz: QuizState) => selectQuizItem(quiz, command.value);
      return updateQuizEverywhere(state, moment, command.id, select, true, place);
    },
    'scoreboard.add'() {
      const layer = layerOfKind('scoreboard', moment.newId('scoreboard'));
      return { state: withLayerAddedAndSelected(state, { ...layer, start: 0, duration: remoteLayerDuration(state) }) };
    },
    'scoreboard.duration': ({ id, value }) => setScoreboardCountdown(state, moment, place, board(id).id, value),
    'scoreboard.configure'({ id, value, expected: field }) {
      const configure = (old: ScoreboardState) => ({
        ...old,
        [field]: field === 'home' || field === 'away' ? { ...old[field], name: value } : value,
      });
      return updateScoreboardEverywhere(state, moment, board(id).id, configure, false, place);
    },
    'scoreboard.score'({ id, value, expected: side }) {
      const score = (old: ScoreboardState) => bumpScore(old, side, value);
      return updateScoreboardEverywhere(state, moment, board(id).id, score, true, place);
    },
    'scoreboard.clock': ({ id, value }) => applyScoreboardClockActionEverywhere(state, moment, board(id), value, place),
  };
}
